import { setTimeout as sleep } from "node:timers/promises"
import { type AcpFailure, type AcpSuccess, sessionNotLoaded } from "../../../common/host/chat.ts"
import { textOf } from "../../core/text-of.ts"
import { acpLog } from "./acp-log.ts"
import { type AcpLink, type AcpState, isShownLoaded, type LivePrompt, traceAcp } from "./acp-state.ts"
import { waitForGatewayReady } from "./gateway-ready.ts"
import { cancelQuestions } from "./permissions.ts"
import { acpFailure, isAcpSessionKey } from "./results.ts"

const abortTimeoutMs = 10_000
const cancelTimeoutMs = 2000

/** Cancels the run of the shown session. The call of its prompt ends when the agent has stopped. */
export async function cancelSession(
  acp: AcpState,
  { sessionKey }: { sessionKey: string },
): Promise<AcpSuccess | AcpFailure> {
  if (!isAcpSessionKey(sessionKey)) return acpFailure("Invalid ACP cancel payload")
  cancelRecovery(acp, sessionKey)
  const { shown, link } = acp
  if (
    shown?.sessionKey !== sessionKey ||
    !shown.acpSessionId ||
    !link?.isInitialized ||
    !isShownLoaded(acp)
  ) {
    return acpFailure(sessionNotLoaded)
  }
  const { generation, acpSessionId } = shown
  const prompt = acp.livePrompts.get(sessionKey)
  prompt?.stop.abort(new Error("The prompt was stopped before it was sent"))
  traceAcp(acp, "session/cancel:start")
  try {
    await link.connection.agent.notify("session/cancel", { sessionId: acpSessionId })
    if (prompt) {
      cancelQuestions(prompt)
      forceCancel(acp, prompt, link).catch(error => acpLog.error(textOf(error)))
    }
    traceAcp(acp, "session/cancel:success", { sessionKey, generation })
    return { success: true, generation }
  } catch (error) {
    acpLog.error(`cancel failed: ${textOf(error)}`)
    traceAcp(acp, "session/cancel:failed", { sessionKey, generation, details: { error: textOf(error) } })
    return acpFailure(error)
  }
}

/**
 * Makes sure that a cancelled prompt ends, even if the agent's process hangs: aborts the run through the gateway, and
 * if the prompt still gets no response, kills the process, which no chat could use any more.
 */
async function forceCancel(acp: AcpState, prompt: LivePrompt, { child }: AcpLink): Promise<void> {
  const { sessionKey, messageId } = prompt
  const isRunning = () => acp.livePrompts.get(sessionKey) === prompt
  await sleep(cancelTimeoutMs, undefined, { ref: false })
  if (!isRunning()) return
  const runId = acp.recovery.getRecovery(sessionKey)?.runId ?? messageId
  await acp.gateway
    .rpc("chat.abort", { sessionKey, runId }, abortTimeoutMs)
    .catch(error => acpLog.warn(`The run could not be stopped: ${textOf(error)}`))
  await sleep(cancelTimeoutMs, undefined, { ref: false })
  if (isRunning() && acp.link?.child === child) child.kill("SIGKILL")
}

/**
 * Ends the recovery of a run and aborts the run, which would otherwise continue unseen. Waits for the gateway, since
 * the connection to it may be lost, too.
 */
function cancelRecovery(acp: AcpState, sessionKey: string): void {
  const recovery = acp.recovery.getRecovery(sessionKey)
  acp.recovery.cancel(sessionKey)
  if (recovery?.state !== "recovering" && recovery?.state !== "blocked") return
  const { runId } = recovery
  waitForGatewayReady(acp)
    .then(() => acp.gateway.rpc("chat.abort", { sessionKey, runId }, abortTimeoutMs))
    .catch(error => acpLog.warn(`The run could not be stopped: ${textOf(error)}`))
}
