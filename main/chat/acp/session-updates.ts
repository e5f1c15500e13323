/*
 * Carries session updates from the agent to the page and keeps a record of what was sent. An
 * update's ACP session id is looked up among the replays, then among the live prompts, and failing
 * both the shown session is taken; the match supplies the session key and generation for the
 * envelope. Updates without a match are only traced, and those of a shown session that is still
 * loading wait in the load batch instead of being sent.
 */
import type { SessionNotification } from "@agentclientprotocol/sdk"
import type { AcpSessionUpdateEnvelope } from "../../../common/acp-events.ts"
import { type AcpState, type LivePrompt, traceAcp } from "./acp-state.ts"
import { type SessionUpdate, UpdateRecord } from "./update-record.ts"

/** Forwards an update of the agent to the page, with the session key and the generation that the page knows. */
export function receiveUpdate(acp: AcpState, params: SessionNotification) {
  const { sessionId: acpSessionId } = params
  const { sessionUpdate } = params.update
  const details = { acpSessionId, updateType: typeof sessionUpdate === "string" ? sessionUpdate : undefined }

  const replay = acp.replays.get(acpSessionId)
  const prompt = livePromptOf(acp, acpSessionId)
  const { sessionKey, generation } = replay ?? prompt ?? acp.shown ?? {}
  const trace = (event: string, more = {}) =>
    traceAcp(acp, event, { sessionKey, generation, direction: "downstream", details, ...more })
  trace("session-update:received", { direction: "upstream" })
  if (sessionKey === undefined || generation === undefined) {
    return trace("session-update:ignored", { details: { ...details, reason: "no-active-session" } })
  }

  // The page already has part of this session, so only what `newPartOf` returns goes out. If it
  // returns nothing, the update is traced as known and dropped.
  if (replay) {
    const update = replay.newPartOf(params.update as SessionUpdate)
    if (!update) return trace("session-update:ignored", { details: { ...details, reason: "known" } })
    forward(acp, { sessionKey, generation, notification: { ...params, sessionId: sessionKey, update } })
    return trace("session-update:forwarded")
  }

  // Updates of a live prompt pass even while another session is shown, so the checks below apply
  // only without one. A null `acpSessionId` passes as well, since the id is unknown while the
  // session is being created.
  const shown = prompt ? undefined : acp.shown
  if (shown?.acpSessionId && shown.acpSessionId !== acpSessionId) {
    const reason = { reason: "session-mismatch", activeAcpSessionId: shown.acpSessionId }
    return trace("session-update:ignored", { details: { ...details, ...reason } })
  }
  const historical = shown?.isHistorical === true
  const envelope: AcpSessionUpdateEnvelope = {
    sessionKey,
    generation,
    ...(historical && { historical }),
    notification: { ...params, sessionId: sessionKey },
  }
  if (shown && acp.loading?.session === shown) {
    acp.loading.updates.push({ acpSessionId, envelope })
    return trace("session-update:buffered", { details: { ...details, historical } })
  }
  forward(acp, envelope)
  trace("session-update:forwarded", { details: { ...details, historical } })
}

export function livePromptOf(acp: AcpState, acpSessionId: string): LivePrompt | undefined {
  return acp.livePrompts.values().find(prompt => prompt.acpSessionId === acpSessionId)
}

/** Returns the record of what the page has of a session, and creates it if there is none. */
export function recordOf(acp: AcpState, sessionKey: string, generation: number): UpdateRecord {
  const known = acp.records.get(sessionKey)
  // A record counts for one generation only: with 4 stored and 5 asked for, an empty record for 5
  // replaces it.
  if (known?.generation === generation) return known
  const record = new UpdateRecord(generation)
  acp.records.set(sessionKey, record)
  return record
}

function forward(acp: AcpState, envelope: AcpSessionUpdateEnvelope): void {
  recordOf(acp, envelope.sessionKey, envelope.generation).add(envelope)
  acp.sendToPage("chat:acp-session-update", envelope)
}
