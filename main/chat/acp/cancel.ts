import { setTimeout as sleep } from "node:timers/promises"
import { type AcpFailure, type AcpSuccess, sessionNotLoaded } from "../../../common/host/chat.ts"
import { textOf } from "../../core/text-of.ts"
import { waitForGatewayReady } from "./gateway-ready.ts"
import { acpLog } from "./log.ts"
import { cancelQuestions } from "./permissions.ts"
import { failure, isAcpSessionKey } from "./results.ts"
import { type AcpLink, type AcpState, isShownLoaded, type LivePrompt, traceAcp } from "./state.ts"

const abortTimeoutMs = 10_000
const timeToStopMs = 2000

/** Stops what the agent does in the shown session. The prompt's own call ends when the agent has stopped. */
export async function cancelSession(
  acp: AcpState,
  { sessionKey }: { sessionKey: string },
): Promise<AcpSuccess | AcpFailure> {
  if (!isAcpSessionKey(sessionKey)) return failure("Invalid ACP cancel payload")
  endRecovery(acp, sessionKey)
  const { shown, link } = acp
  if (
    shown?.sessionKey !== sessionKey ||
    !shown.acpSessionId ||
    !link?.isInitialized ||
    !isShownLoaded(acp)
  ) {
    return failure(sessionNotLoaded)
  }
  const { generation, acpSessionId } = shown
  const prompt = acp.livePrompts.get(sessionKey)
  prompt?.stop.abort(new Error("The prompt was stopped before it was sent"))
  traceAcp(acp, "session/cancel:start")
  try {
    await link.connection.agent.notify("session/cancel", { sessionId: acpSessionId })
    if (prompt) {
      cancelQuestions(prompt)
      insist(acp, prompt, link).catch(error => acpLog.error(textOf(error)))
    }
    traceAcp(acp, "session/cancel:success", { sessionKey, generation })
    return { success: true, generation }
  } catch (error) {
    acpLog.error(`cancel failed: ${textOf(error)}`)
    traceAcp(acp, "session/cancel:failed", { sessionKey, generation, details: { error: textOf(error) } })
    return failure(error)
  }
}

/**
 * The agent's process may hang. Then the gateway is asked itself, and if even so the prompt gets no answer, the process
 * is of no use to any chat.
 */
async function insist(acp: AcpState, prompt: LivePrompt, { child }: AcpLink): Promise<void> {
  const { sessionKey, messageId } = prompt
  const isGoing = () => acp.livePrompts.get(sessionKey) === prompt
  await sleep(timeToStopMs, undefined, { ref: false })
  if (!isGoing()) return
  const runId = acp.recovery.getRecovery(sessionKey)?.runId ?? messageId
  await acp.gateway
    .rpc("chat.abort", { sessionKey, runId }, abortTimeoutMs)
    .catch(error => acpLog.warn(`The run could not be stopped: ${textOf(error)}`))
  await sleep(timeToStopMs, undefined, { ref: false })
  if (isGoing() && acp.link?.child === child) child.kill("SIGKILL")
}

/** Without the abort the agent would work on unseen. The way to the gateway may be broken as well for a moment. */
function endRecovery(acp: AcpState, sessionKey: string): void {
  const recovery = acp.recovery.getRecovery(sessionKey)
  acp.recovery.cancel(sessionKey)
  if (recovery?.state !== "recovering" && recovery?.state !== "blocked") return
  const { runId } = recovery
  waitForGatewayReady(acp)
    .then(() => acp.gateway.rpc("chat.abort", { sessionKey, runId }, abortTimeoutMs))
    .catch(error => acpLog.warn(`The run could not be stopped: ${textOf(error)}`))
}
