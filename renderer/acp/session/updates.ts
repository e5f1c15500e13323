import type { AcpPermissionRequestEnvelope, AcpSessionUpdateEnvelope } from "../../../common/acp-events.ts"
import { reduceAcpSessionUpdates } from "../timeline/reducer.ts"
import type { AcpTimeline } from "../timeline/types.ts"
import { setTimeline } from "./attachments.ts"
import { changeBackground } from "./background.ts"
import type { HostEvent } from "./event-queue.ts"
import { imageEvidence } from "./image-evidence.ts"
import { visit } from "./memory.ts"
import { addPermissionItem } from "./permission-items.ts"
import { getSession, isShown } from "./state.ts"

type Updates = readonly AcpSessionUpdateEnvelope[]

/** Folds updates into the sessions that they belong to, all of a session at once. */
export function applyUpdates(updates: Updates): void {
  const bySession = Map.groupBy(updates, ({ sessionKey, generation }) => `${generation} ${sessionKey}`)
  for (const envelopes of bySession.values()) applyToSession(envelopes)
}

function applyToSession(updates: Updates): void {
  const { sessionKey, generation } = updates[0]!
  const place = changeTimelineOf(sessionKey, generation, timeline =>
    reduceAcpSessionUpdates(timeline, updates),
  )
  if (place === "shown") imageEvidence.source?.updatesShown(updates)
  if (place === "background") imageEvidence.source?.updatesInBackground(updates)
  if (!place) holdEvents(updates.map(envelope => ({ kind: "update", envelope })))
}

export function applyPermissionRequest(envelope: AcpPermissionRequestEnvelope): void {
  const { sessionKey, generation } = envelope
  const place = changeTimelineOf(sessionKey, generation, timeline => addPermissionItem(timeline, envelope))
  if (!place) holdEvents([{ kind: "permission", envelope }])
}

/** Changes the timeline that this load of the session built, wherever it is. */
function changeTimelineOf(
  sessionKey: string,
  generation: number,
  change: (timeline: AcpTimeline) => AcpTimeline,
): "shown" | "background" | undefined {
  if (isShown(sessionKey, generation)) {
    const before = getSession().timeline
    const timeline = change(before)
    if (timeline !== before) setTimeline(timeline)
    return "shown"
  }
  const isKnown = changeBackground(sessionKey, generation, session => ({
    ...session,
    timeline: change(session.timeline),
  }))
  return isKnown ? "background" : undefined
}

/** Keeps what belongs to the session being loaded until it is there. Anything else is out of date. */
export function holdEvents(events: readonly HostEvent[]): boolean {
  const { loading, activeSessionKey } = getSession()
  if (!loading || events[0]?.envelope.sessionKey !== activeSessionKey) return false
  visit.heldEvents.push(...events)
  return true
}
