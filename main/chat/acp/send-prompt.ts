import { randomUUID } from "node:crypto"
import { realpath } from "node:fs/promises"
import { setImmediate as pendingEvents } from "node:timers/promises"
import { type AcpPromptRequest, type AcpPromptResult, sessionNotLoaded } from "../../../common/host/chat.ts"
import { expandTildePath } from "../../core/files/expand-tilde.ts"
import { textOf } from "../../core/text-of.ts"
import { acpLog } from "./acp-log.ts"
import { type AcpState, isShownLoaded, type LivePrompt, traceAcp } from "./acp-state.ts"
import { ensureConnection } from "./connection.ts"
import { startPendingRecoveries } from "./gateway-ready.ts"
import { endLivePrompt } from "./permissions.ts"
import { buildPromptBlocks } from "./prompt-blocks.ts"
import { catchUp, fetchMissingUpdates } from "./reattach.ts"
import { acpFailure, isAcpSessionKey } from "./results.ts"
import { isAcpTransportFailure } from "./transport-failure.ts"

/** Sends a prompt to the agent. Resolves when the agent has ended its turn, or when the run is being recovered. */
export async function sendPrompt(acp: AcpState, request: AcpPromptRequest): Promise<AcpPromptResult> {
  const { shown } = acp
  // Otherwise, the new reply would follow half of the previous one.
  if (shown?.isBehind && shown.sessionKey === request.sessionKey) {
    await fetchMissingUpdates(acp, shown).catch(error =>
      acpLog.warn(`A chat still lacks the end of a reply: ${textOf(error)}`),
    )
  }
  const prompt = preparePrompt(acp, request)
  if (typeof prompt === "string") return acpFailure(prompt)
  acp.livePrompts.set(prompt.sessionKey, prompt)
  try {
    if (!(await isSameFolder(request.cwd, prompt.accessGrant.executionCwd))) {
      return acpFailure("ACP prompt cwd does not match the registered execution cwd")
    }
    return await deliver(acp, prompt, request)
  } finally {
    endLivePrompt(acp, prompt)
  }
}

/** Returns the prompt, or the first reason that prevents it. The page reacts to these texts. */
function preparePrompt(acp: AcpState, request: AcpPromptRequest): LivePrompt | string {
  const { sessionKey, cwd, messageId = randomUUID() } = request
  const { shown } = acp
  if (!isAcpSessionKey(sessionKey) || !cwd) return "Invalid ACP prompt payload"
  if (!shown) return "No active ACP session"
  if (shown.sessionKey !== sessionKey) return "ACP prompt session is not active"
  if (acp.recovery.activeRecovery(sessionKey)) return "ACP prompt recovery is active"
  if (!isShownLoaded(acp) || !shown.acpSessionId) return sessionNotLoaded
  if (acp.livePrompts.has(sessionKey)) return "ACP prompt is already active"
  const accessGrant = acp.sessionAccess.get(sessionKey, shown.generation)
  if (!accessGrant || accessGrant.withoutFolder) return "ACP session access grant is not active"
  const { generation, acpSessionId } = shown
  return {
    ...{ sessionKey, acpSessionId, generation, messageId, accessGrant },
    isReattached: false,
    stop: new AbortController(),
    questions: new Map(),
  }
}

async function isSameFolder(cwd: string, executionCwd: string): Promise<boolean> {
  if (cwd === executionCwd) return true
  return (await realpath(expandTildePath(cwd)).catch(() => undefined)) === executionCwd
}

async function deliver(
  acp: AcpState,
  prompt: LivePrompt,
  request: AcpPromptRequest,
): Promise<AcpPromptResult> {
  const { sessionKey, acpSessionId, generation, messageId, accessGrant } = prompt
  const trace = (event: string, details: object) => traceAcp(acp, event, { sessionKey, generation, details })
  const { message = "", media, promptAttemptId } = request
  const stopped = prompt.stop.signal
  trace("session/prompt:start", { messageLength: message.length, mediaCount: media?.length ?? 0 })
  let isRegistered = false
  try {
    // Comes first, since a prompt's files can only be read while its chat is shown.
    const blocks = await buildPromptBlocks(acp, request, generation, stopped)
    const { connection, opened } = await ensureConnection(acp, () => stopped.throwIfAborted())
    if (!opened.has(sessionKey)) return acpFailure(sessionNotLoaded)
    if (acp.shown?.sessionKey === sessionKey) acp.shown.isHistorical = false
    const { workspaceRoot, executionCwd: cwd } = accessGrant
    acp.recovery.registerPrompt({ sessionKey, generation, messageId, promptAttemptId, workspaceRoot, cwd })
    isRegistered = true
    const _meta = { sessionKey, prefixCwd: !message.trimStart().startsWith("/"), messageId }
    const { agent } = connection
    const turn = agent.request("session/prompt", { sessionId: acpSessionId, prompt: blocks, _meta })
    // The user stopped the prompt while its files were read. It is sent all the same, so that the transcript contains
    // it.
    if (stopped.aborted) agent.notify("session/cancel", { sessionId: acpSessionId }).catch(() => {})
    await turn
    await pendingEvents()
    trace("session/prompt:success", { blockCount: blocks.length, acpSessionId })
    return resultOf(acp, prompt)
  } catch (error) {
    // The gateway reports the end of the run, and its own, in separate events. Those that have arrived already are
    // handled first.
    await pendingEvents()
    acpLog.error(`prompt failed: ${textOf(error)}`)
    trace("session/prompt:failed", { error: textOf(error) })
    if (!isRegistered || !isAcpTransportFailure(error, acp.gateway.getStatus())) {
      acp.recovery.cancel(sessionKey)
      return acpFailure(error)
    }
    return handleConnectionLoss(acp, prompt, error)
  }
}

/** Handles a lost connection, after which the run may continue. */
function handleConnectionLoss(acp: AcpState, prompt: LivePrompt, error: unknown): AcpPromptResult {
  const { sessionKey, messageId } = prompt
  acp.link?.opened.delete(sessionKey)
  const isRecovering = acp.recovery.markTransportFailure(sessionKey, error) !== null
  // The run has ended meanwhile, and the page only lacks the end of the reply.
  if (!isRecovering) catchUp(acp, prompt)
  const hasEnded = prompt.stop.signal.aborted || acp.recovery.hasCompleted(sessionKey, messageId)
  if (!isRecovering && !hasEnded) return acpFailure(error)
  startPendingRecoveries(acp)
  return resultOf(acp, prompt)
}

function resultOf(acp: AcpState, { sessionKey, generation, messageId }: LivePrompt): AcpPromptResult {
  const recovery = acp.recovery.getRecovery(sessionKey)
  if (recovery?.generation !== generation || recovery.messageId !== messageId)
    return { success: true, generation }
  return { success: true, recovering: recovery.state === "recovering", recovery }
}
