import { setTimeout as sleep } from "node:timers/promises"
import type { AcpSessionUpdateEnvelope } from "../../../common/acp-events.ts"
import type { AcpLoadRequest, AcpLoadResult } from "../../../common/host/chat.ts"
import { textOf } from "../../core/text-of.ts"
import type { AccessGrant } from "./access-grants.ts"
import { ensureConnection } from "./connection.ts"
import { waitForGatewayReady } from "./gateway-ready.ts"
import { acpLog } from "./log.ts"
import { cancelQuestions } from "./permissions.ts"
import { reattachRun } from "./reattach.ts"
import { failure, isAcpSessionKey } from "./results.ts"
import {
  type AcpLink,
  type AcpState,
  type LivePrompt,
  type LoadBatch,
  type ShownSession,
  traceAcp,
} from "./state.ts"
import { isAcpTransportFailure } from "./transport-failure.ts"
import { UpdateRecord } from "./update-record.ts"

const pauseMs = 250

/** Makes a session the one that the page shows. */
export function loadSession(acp: AcpState, request: AcpLoadRequest): Promise<AcpLoadResult> {
  const { shown } = acp
  // A new chat is begun in place of the old one, not beside it.
  if (request.createIfMissing && shown && shown.sessionKey !== request.sessionKey) {
    acp.recovery.cancel(shown.sessionKey)
  }
  return acp.enqueueLoad(() => performLoad(acp, request))
}

async function performLoad(acp: AcpState, request: AcpLoadRequest): Promise<AcpLoadResult> {
  const { sessionKey, workspaceRoot, cwd, createIfMissing = false } = request
  if (!isAcpSessionKey(sessionKey) || !workspaceRoot || !cwd) {
    return failure("Invalid ACP session load payload")
  }
  const before = { shown: acp.shown, grant: acp.sessionAccess.snapshot() }
  const details = { createIfMissing, cwdPresent: Boolean(cwd) }
  traceAcp(acp, "session/load:start", { sessionKey, details })
  try {
    // One that doesn't come isn't waited for twice.
    await waitForGatewayReady(acp)
    return await open(acp, request).catch(async error => {
      if (acp.isClosed || !isAcpTransportFailure(error, acp.gateway.getStatus())) throw error
      // The gateway restarts, or has died. A little later its status tells, and the second try waits for it.
      await sleep(pauseMs)
      return open(acp, request)
    })
  } catch (error) {
    acpLog.error(`loadSession failed: ${textOf(error)}`)
    // The page has no place for them any more.
    const prompt = acp.livePrompts.get(sessionKey)
    if (prompt) cancelQuestions(prompt)
    const { generation } = before.shown ?? {}
    traceAcp(acp, "session/load:failed", { sessionKey, generation, details: { error: textOf(error) } })
    return failure(error)
  }
}

async function open(acp: AcpState, request: AcpLoadRequest): Promise<AcpLoadResult> {
  const { sessionKey } = request
  await ensureConnection(acp)
  const lost = acp.recovery.activeRecovery(sessionKey)
  if (lost && !acp.livePrompts.has(sessionKey)) await reattachRun(acp, lost)
  const prompt = acp.livePrompts.get(sessionKey)
  return prompt ? resume(acp, prompt, request) : switchTo(acp, request)
}

/** The session's prompt still runs: nothing is asked of the agent, its updates go on coming as events. */
async function resume(acp: AcpState, prompt: LivePrompt, request: AcpLoadRequest): Promise<AcpLoadResult> {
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
  showQuestionsAgain(acp, prompt)
  // The list itself: an update that still comes before the answer leaves is in both, one that comes after is not.
  return { ...result, sessionUpdates: acp.records.get(sessionKey)?.envelopes ?? [] }
}

/** After the answer, because the page knows the generation from there. */
function showQuestionsAgain(acp: AcpState, { questions }: LivePrompt): void {
  setImmediate(() => {
    for (const { envelope } of questions.values()) acp.sendToPage("chat:acp-permission-request", envelope)
  })
}

async function switchTo(acp: AcpState, request: AcpLoadRequest): Promise<AcpLoadResult> {
  const { sessionKey, createIfMissing = false } = request
  const generation = acp.generationSeq + 1
  const grant = await prepareGrant(acp, request, generation)
  // An aborted recovery may still have the agent tell the whole session.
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
  keepRecord(acp, session, sessionUpdates)
  return { success: true, generation, ...(sessionUpdates.length > 0 && { sessionUpdates }) }
}

/** The folders that the page gets with the chat. */
async function prepareGrant(
  { sessionAccess }: AcpState,
  { sessionKey, workspaceRoot, cwd: executionCwd, withoutFolder }: AcpLoadRequest,
  generation: number,
): Promise<AccessGrant> {
  const grant = { sessionKey, generation, workspaceRoot, executionCwd }
  return withoutFolder ? { ...grant, withoutFolder } : sessionAccess.prepareGrant(grant)
}

/** Nobody asks any more for what the page once had of sessions that are neither shown nor at work. */
function keepRecord(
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

/** Answers the agent's own id of the session. */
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
