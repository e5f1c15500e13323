import { setTimeout as sleep } from "node:timers/promises"
import type { AcpSessionUpdateEnvelope } from "../../../common/acp-events.ts"
import type { AcpLoadRequest, AcpLoadResult } from "../../../common/host/chat.ts"
import { textOf } from "../../core/text-of.ts"
import type { AccessGrant } from "./access-grants.ts"
import { acpLog } from "./acp-log.ts"
import {
  type AcpLink,
  type AcpState,
  type LivePrompt,
  type LoadBatch,
  type ShownSession,
  traceAcp,
} from "./acp-state.ts"
import { ensureConnection } from "./connection.ts"
import { waitForGatewayReady } from "./gateway-ready.ts"
import { cancelQuestions } from "./permissions.ts"
import { reattachRun } from "./reattach.ts"
import { acpFailure, isAcpSessionKey } from "./results.ts"
import { isAcpTransportFailure } from "./transport-failure.ts"
import { UpdateRecord } from "./update-record.ts"

const retryPauseMs = 250

/** Loads a session, and makes it the one that the page shows. */
export function loadSession(acp: AcpState, request: AcpLoadRequest): Promise<AcpLoadResult> {
  const { shown } = acp
  // The new chat replaces the shown one, whose run is then no longer recovered.
  if (request.createIfMissing && shown && shown.sessionKey !== request.sessionKey) {
    acp.recovery.cancel(shown.sessionKey)
  }
  return acp.enqueueLoad(() => performLoad(acp, request))
}

async function performLoad(acp: AcpState, request: AcpLoadRequest): Promise<AcpLoadResult> {
  const { sessionKey, workspaceRoot, cwd, createIfMissing = false } = request
  if (!isAcpSessionKey(sessionKey) || !workspaceRoot || !cwd) {
    return acpFailure("Invalid ACP session load payload")
  }
  const shownBefore = acp.shown
  const details = { createIfMissing, cwdPresent: Boolean(cwd) }
  traceAcp(acp, "session/load:start", { sessionKey, details })
  try {
    // Outside the retry below: a gateway that doesn't get ready is waited for only once.
    await waitForGatewayReady(acp)
    return await loadOrResume(acp, request).catch(async error => {
      if (acp.isClosed || !isAcpTransportFailure(error, acp.gateway.getStatus())) throw error
      // If the gateway is restarting or has died, its status says so only after a moment. The retry then waits for it.
      await sleep(retryPauseMs)
      return loadOrResume(acp, request)
    })
  } catch (error) {
    acpLog.error(`loadSession failed: ${textOf(error)}`)
    // The page can no longer show the questions of the session's prompt.
    const prompt = acp.livePrompts.get(sessionKey)
    if (prompt) cancelQuestions(prompt)
    const generation = shownBefore?.generation
    traceAcp(acp, "session/load:failed", { sessionKey, generation, details: { error: textOf(error) } })
    return acpFailure(error)
  }
}

/** Shows the session's running prompt, also one whose connection was lost. Without one, the agent loads the session. */
async function loadOrResume(acp: AcpState, request: AcpLoadRequest): Promise<AcpLoadResult> {
  const { sessionKey } = request
  await ensureConnection(acp)
  const lost = acp.recovery.activeRecovery(sessionKey)
  if (lost && !acp.livePrompts.has(sessionKey)) await reattachRun(acp, lost)
  const prompt = acp.livePrompts.get(sessionKey)
  return prompt ? showRunningSession(acp, prompt, request) : loadFromAgent(acp, request)
}

/**
 * Shows a session whose prompt is still running. The agent isn't asked for anything, and its updates continue to arrive
 * as events.
 */
async function showRunningSession(
  acp: AcpState,
  prompt: LivePrompt,
  request: AcpLoadRequest,
): Promise<AcpLoadResult> {
  const { sessionKey, generation, acpSessionId, accessGrant } = prompt
  const { withoutFolder, workspaceRoot, executionCwd } = await prepareGrant(acp, request, generation)
  const isSameFolder =
    workspaceRoot === accessGrant.workspaceRoot && executionCwd === accessGrant.executionCwd
  if (!withoutFolder && !isSameFolder) {
    throw new Error("Cannot change workspace while an ACP prompt is active")
  }
  acp.shown = { sessionKey, generation, acpSessionId, isHistorical: false }
  acp.sessionAccess.commitGrant({ ...accessGrant, withoutFolder })
  traceAcp(acp, "session/load:resumed-active-prompt", { details: { acpSessionId } })
  const result = { success: true, generation, resumedActivePrompt: true } as const
  if (!request.replay) return result
  repeatQuestions(acp, prompt)
  // Not a copy of the list: an update that arrives before this response is sent is both in the list and an event, a
  // later one is only an event.
  return { ...result, sessionUpdates: acp.records.get(sessionKey)?.envelopes ?? [] }
}

/** Sends open questions to the page again, after the response from which it learns the generation. */
function repeatQuestions(acp: AcpState, { questions }: LivePrompt): void {
  setImmediate(() => {
    for (const { envelope } of questions.values()) acp.sendToPage("chat:acp-permission-request", envelope)
  })
}

async function loadFromAgent(acp: AcpState, request: AcpLoadRequest): Promise<AcpLoadResult> {
  const { sessionKey, createIfMissing = false } = request
  const generation = acp.generationSeq + 1
  const grant = await prepareGrant(acp, request, generation)
  // After an aborted recovery, the agent may still be replaying the session.
  await acp.replays.get(sessionKey)?.done
  const link = await ensureConnection(acp)

  const before = { shown: acp.shown, grant: acp.sessionAccess.snapshot() }
  const session: ShownSession = {
    sessionKey,
    generation,
    acpSessionId: createIfMissing ? null : sessionKey,
    isHistorical: !createIfMissing,
  }
  const batch: LoadBatch = { session, updates: [] }
  acp.shown = session
  acp.loading = batch
  try {
    session.acpSessionId = await openSession(link, session, grant.executionCwd)
  } catch (error) {
    if (acp.shown === session) {
      acp.shown = before.shown
      acp.sessionAccess.restore(before.grant)
    }
    throw error
  } finally {
    if (acp.loading === batch) acp.loading = undefined
  }
  link.opened.set(sessionKey, session.acpSessionId)
  acp.generationSeq = generation
  acp.sessionAccess.commitGrant(grant)
  const { acpSessionId } = session
  traceAcp(acp, "session/load:success", { details: { createIfMissing, acpSessionId } })
  const sessionUpdates = batch.updates
    .filter(one => one.acpSessionId === acpSessionId)
    .map(one => one.envelope)
  startRecord(acp, session, sessionUpdates)
  return { success: true, generation, ...(sessionUpdates.length > 0 && { sessionUpdates }) }
}

/** Returns the access grant for the session. Checks its folders, unless the page knows that they are missing. */
async function prepareGrant(
  { sessionAccess }: AcpState,
  { sessionKey, workspaceRoot, cwd: executionCwd, withoutFolder }: AcpLoadRequest,
  generation: number,
): Promise<AccessGrant> {
  const grant = { sessionKey, generation, workspaceRoot, executionCwd }
  return withoutFolder ? { ...grant, withoutFolder } : sessionAccess.prepareGrant(grant)
}

/**
 * Starts a new record of what the page has of the session. Drops those of sessions that are neither shown nor running,
 * which nobody needs any more.
 */
function startRecord(
  acp: AcpState,
  { sessionKey, generation }: ShownSession,
  updates: AcpSessionUpdateEnvelope[],
) {
  for (const key of acp.records.keys()) {
    if (!acp.livePrompts.has(key) && !acp.recovery.activeRecovery(key)) acp.records.delete(key)
  }
  const record = new UpdateRecord(generation)
  for (const update of updates) record.add(update)
  acp.records.set(sessionKey, record)
}

/** Makes the agent create or load a session, and returns the agent's id for it. */
async function openSession(link: AcpLink, session: ShownSession, cwd: string): Promise<string> {
  const { agent } = link.connection
  const { sessionKey, acpSessionId } = session
  if (acpSessionId === null) {
    const _meta = { sessionKey, prefixCwd: true }
    return (await agent.request("session/new", { cwd, mcpServers: [], _meta })).sessionId
  }
  await agent.request("session/load", { sessionId: sessionKey, cwd, mcpServers: [] })
  return sessionKey
}
