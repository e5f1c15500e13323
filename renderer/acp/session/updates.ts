import type { AcpPermissionRequestEnvelope, AcpSessionUpdateEnvelope } from "../../../common/acp-events.ts"
import { reduceAcpSessionUpdates } from "../timeline/reducer.ts"
import { changeTimelineOf } from "./background-sessions.ts"
import type { HostEvent } from "./event-queue.ts"
import { imageEvidence } from "./image-evidence.ts"
import { addPermissionItem } from "./permission-items.ts"
import { getSession } from "./session-store.ts"
import { visit } from "./visit.ts"

type Updates = readonly AcpSessionUpdateEnvelope[]

export function applyUpdates(updates: Updates): void {
  const bySession = Map.groupBy(updates, ({ sessionKey, generation }) => `${generation} ${sessionKey}`)
  for (const envelopes of bySession.values()) applyToSession(envelopes)
}

function applyToSession(updates: Updates): void {
  const shownWhere = changeTimelineOf(updates[0]!, timeline => reduceAcpSessionUpdates(timeline, updates))
  if (shownWhere) imageEvidence.source?.updatesApplied(updates)
  else holdEvents(updates.map(envelope => ({ kind: "update", envelope })))
}

export function applyPermissionRequest(envelope: AcpPermissionRequestEnvelope): void {
  const shownWhere = changeTimelineOf(envelope, timeline => addPermissionItem(timeline, envelope))
  if (!shownWhere) holdEvents([{ kind: "permission", envelope }])
}

/** Holds events back while their session loads. Returns false if it isn't loading. */
export function holdEvents(events: readonly HostEvent[]): boolean {
  const { loading, activeSessionKey } = getSession()
  if (!loading || events[0]?.envelope.sessionKey !== activeSessionKey) return false
  visit.heldEvents.push(...events)
  return true
}
