import { currentConfig } from "../config/config.ts"
import type { RunInfo, RunOrigin } from "../protocol/run-events.ts"

type SlotRequest = Pick<RunInfo, "sessionKey" | "origin" | "isGuest">
type QueuedRequest = SlotRequest & { start: () => void }

/** Sessions with an active run. */
const activeSessions = new Map<string, SlotRequest>()
/** Busy sessions that don't count towards the limit, since they only wait: for the user, a retry or a long command. */
const pausedSessions = new Set<string>()
const queue: QueuedRequest[] = []
/** Callbacks for the next moment in which a session has no active run. */
const idleCallbacks = new Map<string, (() => void)[]>()

/**
 * Limits concurrency: one run per session, and a maximum in all. Others queue in order. Resolves with the function that
 * releases the slot; `onQueued` is called if the run has to queue.
 */
export async function acquireSlot(
  { sessionKey, origin, isGuest }: SlotRequest,
  signal: AbortSignal,
  onQueued: () => void,
): Promise<() => void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>()
  const entry = { sessionKey, origin, isGuest, start: resolve }
  const leaveQueue = () => {
    if (!queue.includes(entry)) return
    queue.splice(queue.indexOf(entry), 1)
    if (isIdle(sessionKey)) runIdleCallbacks(sessionKey)
    reject(signal.reason)
  }
  signal.throwIfAborted()
  queue.push(entry)
  startNext()
  if (queue.includes(entry)) {
    signal.addEventListener("abort", leaveQueue, { once: true })
    onQueued()
  }
  await promise
  signal.removeEventListener("abort", leaveQueue)
  return () => {
    activeSessions.delete(sessionKey)
    // Runs queued behind this one don't get in the way: their prompts join the messages only when they start.
    runIdleCallbacks(sessionKey)
    startNext()
  }
}

/** Calls `work` as soon as the session has no active run. It must be short and not throw. */
export function whenIdle(sessionKey: string, work: () => void) {
  idleCallbacks.set(sessionKey, [...(idleCallbacks.get(sessionKey) ?? []), work])
  if (isIdle(sessionKey)) runIdleCallbacks(sessionKey)
}

/** Whether a session has no run, not even one that waits for a slot: its prompt may already be among the messages. */
const isIdle = (sessionKey: string) =>
  !activeSessions.has(sessionKey) && !queue.some(entry => entry.sessionKey === sessionKey)

function runIdleCallbacks(sessionKey: string) {
  const callbacks = idleCallbacks.get(sessionKey) ?? []
  idleCallbacks.delete(sessionKey)
  for (const work of callbacks) work()
}

/**
 * Releases the slot of a session that only waits. The returned function takes it back at once, even above the limit.
 */
export function releaseSlot(sessionKey: string): () => void {
  pausedSessions.add(sessionKey)
  startNext()
  return () => void pausedSessions.delete(sessionKey)
}

/** Milliseconds. A command may take hours while its model is idle, so other chats need not wait for it. */
const releaseDelayMs = 10_000

/** Releases the slot only after a delay, for work that is mostly short. */
export function releaseSlotAfterDelay({ sessionKey, origin }: SlotRequest): () => void {
  // Tasks and messages could otherwise pile up without limit, each with a command of its own.
  if (startsAutomatically({ origin })) return () => {}
  let reclaimSlot: (() => void) | undefined
  const timer = setTimeout(() => {
    reclaimSlot = releaseSlot(sessionKey)
  }, releaseDelayMs)
  return () => {
    clearTimeout(timer)
    reclaimSlot?.()
  }
}

function startNext() {
  for (const entry of [...queue]) {
    if (activeSessions.has(entry.sessionKey) || !hasFreeSlot(entry.origin, entry.isGuest)) continue
    queue.splice(queue.indexOf(entry), 1)
    activeSessions.set(entry.sessionKey, entry)
    entry.start()
  }
}

/** Whether a run would start at once in an idle session. */
export function hasFreeSlot(origin: RunOrigin, isGuest = false): boolean {
  const maxActive = Math.max(1, currentConfig().agents?.defaults?.maxConcurrent ?? 4)
  if (countActive(() => true) >= maxActive) return false
  // Tasks and messengers leave one slot free for the user's chats, or the user would wait in front of the screen.
  if (startsAutomatically({ origin }) && countActive(startsAutomatically) >= Math.max(1, maxActive - 1))
    return false
  // Guests leave one more slot free for the user's own tasks and messages.
  return !isGuest || countActive(request => request.isGuest) < Math.max(1, maxActive - 2)
}

const startsAutomatically = ({ origin }: Pick<SlotRequest, "origin">) =>
  origin === "task" || origin === "channel"

const countActive = (matches: (request: SlotRequest) => boolean | undefined) =>
  [...activeSessions.values()].filter(request => !pausedSessions.has(request.sessionKey) && matches(request))
    .length
