import { currentConfig } from "../config/config.ts"
import type { RunInfo, RunOrigin } from "../protocol/run-events.ts"

type Turn = Pick<RunInfo, "sessionKey" | "origin" | "isGuest">
type Waiting = Turn & { start: () => void }

/** Sessions with an active run. */
const busy = new Map<string, Turn>()
/** Busy sessions that don't count towards the limit, since they only wait: for the user, a retry or a long command. */
const resting = new Set<string>()
const waiting: Waiting[] = []
/** Callbacks for the next moment in which a session has no active run. */
const betweens = new Map<string, (() => void)[]>()

/**
 * Limits concurrency: one run per session, and a maximum in all. Others queue in order. Resolves with the function that
 * releases the slot; `onWait` is called if the run has to queue.
 */
export async function takeTurn(
  { sessionKey, origin, isGuest }: Turn,
  signal: AbortSignal,
  onWait: () => void,
): Promise<() => void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>()
  const entry = { sessionKey, origin, isGuest, start: resolve }
  const giveUp = () => {
    if (!waiting.includes(entry)) return
    waiting.splice(waiting.indexOf(entry), 1)
    if (isFree(sessionKey)) doBetween(sessionKey)
    reject(signal.reason)
  }
  signal.throwIfAborted()
  waiting.push(entry)
  startNext()
  if (waiting.includes(entry)) {
    signal.addEventListener("abort", giveUp, { once: true })
    onWait()
  }
  await promise
  signal.removeEventListener("abort", giveUp)
  return () => {
    busy.delete(sessionKey)
    // Runs queued behind this one don't get in the way: their prompts join the messages only when they start.
    doBetween(sessionKey)
    startNext()
  }
}

/** Calls `work` as soon as the session has no active run. It must be short and not throw. */
export function betweenTurns(sessionKey: string, work: () => void) {
  betweens.set(sessionKey, [...(betweens.get(sessionKey) ?? []), work])
  if (isFree(sessionKey)) doBetween(sessionKey)
}

/** Whether a session has no run, not even one that waits for a slot: its prompt may already be among the messages. */
const isFree = (sessionKey: string) =>
  !busy.has(sessionKey) && !waiting.some(entry => entry.sessionKey === sessionKey)

function doBetween(sessionKey: string) {
  const works = betweens.get(sessionKey) ?? []
  betweens.delete(sessionKey)
  for (const work of works) work()
}

/**
 * Releases the slot of a session that only waits. The returned function takes it back at once, even above the limit.
 */
export function leavePlace(sessionKey: string): () => void {
  resting.add(sessionKey)
  startNext()
  return () => void resting.delete(sessionKey)
}

/** Milliseconds. A command may take hours while its model is idle, so other chats need not wait for it. */
const keepsPlaceMs = 10_000

/** Releases the slot only after a delay, for work that is mostly short. */
export function leavePlaceLater({ sessionKey, origin }: Turn): () => void {
  // Tasks and messages could otherwise pile up without limit, each with a command of its own.
  if (comesByItself({ origin })) return () => {}
  let takePlace: (() => void) | undefined
  const timer = setTimeout(() => {
    takePlace = leavePlace(sessionKey)
  }, keepsPlaceMs)
  return () => {
    clearTimeout(timer)
    takePlace?.()
  }
}

function startNext() {
  for (const entry of [...waiting]) {
    if (busy.has(entry.sessionKey) || !hasPlace(entry.origin, entry.isGuest)) continue
    waiting.splice(waiting.indexOf(entry), 1)
    busy.set(entry.sessionKey, entry)
    entry.start()
  }
}

/** Whether a run would start at once in an idle session. */
export function hasPlace(origin: RunOrigin, isGuest = false): boolean {
  const most = Math.max(1, currentConfig().agents?.defaults?.maxConcurrent ?? 4)
  if (count(() => true) >= most) return false
  // Tasks and messengers leave one slot free for the user's chats, or the user would wait in front of the screen.
  if (comesByItself({ origin }) && count(comesByItself) >= Math.max(1, most - 1)) return false
  // Guests leave one more slot free for the user's own tasks and messages.
  return !isGuest || count(turn => turn.isGuest) < Math.max(1, most - 2)
}

const comesByItself = ({ origin }: Pick<Turn, "origin">) => origin === "task" || origin === "channel"

const count = (isMeant: (turn: Turn) => boolean | undefined) =>
  [...busy.values()].filter(turn => !resting.has(turn.sessionKey) && isMeant(turn)).length
