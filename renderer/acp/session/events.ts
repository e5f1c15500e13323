import { hostEvents } from "../../core/host/host-events.ts"
import { type HostEvent, queueHostEvent, setEventHandler } from "./event-queue.ts"
import { applyRecoveryEnvelope } from "./recovery.ts"
import { applyPermissionRequest, applyUpdates } from "./updates.ts"

/** Applies events in order, with consecutive updates in one batch. */
export function applyEvents(events: readonly HostEvent[]): void {
  let updates: Extract<HostEvent, { kind: "update" }>["envelope"][] = []
  const applyCollected = () => {
    if (updates.length > 0) applyUpdates(updates)
    updates = []
  }
  for (const event of events) {
    if (event.kind === "update") {
      updates.push(event.envelope)
      continue
    }
    applyCollected()
    if (event.kind === "permission") applyPermissionRequest(event.envelope)
    else applyRecoveryEnvelope(event.envelope)
  }
  applyCollected()
}

setEventHandler(applyEvents)

let isSubscribed = false

export function subscribeAcpHostEvents(): void {
  if (isSubscribed) return
  isSubscribed = true
  hostEvents.onAcpSessionUpdate(envelope => queueHostEvent({ kind: "update", envelope }))
  hostEvents.onAcpPermissionRequest(envelope => queueHostEvent({ kind: "permission", envelope }))
  hostEvents.onAcpRunRecovery(envelope => queueHostEvent({ kind: "recovery", envelope }))
}
