import type {
  AcpPermissionRequestEnvelope,
  AcpRunRecoveryEnvelope,
  AcpSessionUpdateEnvelope,
} from "../../../common/acp-events.ts"

export type HostEvent =
  | { kind: "update"; envelope: AcpSessionUpdateEnvelope }
  | { kind: "permission"; envelope: AcpPermissionRequestEnvelope }
  | { kind: "recovery"; envelope: AcpRunRecoveryEnvelope }

let waiting: HostEvent[] = []
let frame = 0
let timer: ReturnType<typeof setTimeout> | undefined
let apply: (events: readonly HostEvent[]) => void = () => {}

export function setEventHandler(listener: typeof apply): void {
  apply = listener
}

/** Applies events in order, batched by animation frame. */
export function queueHostEvent(event: HostEvent): void {
  waiting.push(event)
  if (waiting.length > 1) return
  frame = requestAnimationFrame(flushEvents)
  // A minimised window draws no frames.
  timer = setTimeout(flushEvents, 50)
}

export function flushEvents(): void {
  if (waiting.length === 0) return
  cancelAnimationFrame(frame)
  clearTimeout(timer)
  const events = waiting
  waiting = []
  apply(events)
}
