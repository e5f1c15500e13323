import { currentConfig } from "../config/config.ts"
import type { RunInfo, RunOrigin } from "../protocol/run-events.ts"

type Turn = Pick<RunInfo, "sessionKey" | "origin" | "isGuest">
type Waiting = Turn & { start: () => void }

/** The sessions in which a run is going. */
const busy = new Map<string, Turn>()
/** The busy sessions that only wait, for the user, a model in trouble or a long command. */
const resting = new Set<string>()
const waiting: Waiting[] = []
/** What is to be done when no turn of a session is going. */
const betweens = new Map<string, (() => void)[]>()

/**
 * One run per session at a time, and only so many in all; the rest wait in order. Resolves when it is the turn
 * of this one, with the function that ends the turn. `onWait` is called when it is not at once.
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
    // The prompts behind this turn get their place in the transcript when their own begins.
    doBetween(sessionKey)
    startNext()
  }
}

/** Does something short now, or as soon as the turn of a session ends. `work` must not throw. */
export function betweenTurns(sessionKey: string, work: () => void) {
  betweens.set(sessionKey, [...(betweens.get(sessionKey) ?? []), work])
  if (isFree(sessionKey)) doBetween(sessionKey)
}

/** A prompt that waits for a place can already stand in the transcript. */
const isFree = (sessionKey: string) =>
  !busy.has(sessionKey) && !waiting.some(entry => entry.sessionKey === sessionKey)

function doBetween(sessionKey: string) {
  const works = betweens.get(sessionKey) ?? []
  betweens.delete(sessionKey)
  for (const work of works) work()
}

/** Lets others run while a session only waits; the answered function ends that, and nobody waits for it. */
export function leavePlace(sessionKey: string): () => void {
  resting.add(sessionKey)
  startNext()
  return () => void resting.delete(sessionKey)
}

/** A command may take hours, and no other chat need wait for it: its model has nothing to do. */
const keepsPlaceMs = 10_000

/** As `leavePlace`, for what seldom takes long. */
export function leavePlaceLater({ sessionKey, origin }: Turn): () => void {
  // Of tasks and messages any number could come, each with a command of its own.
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

/** Whether a run would begin at once, in a session where nothing is going. */
export function hasPlace(origin: RunOrigin, isGuest = false): boolean {
  const most = Math.max(1, currentConfig().agents?.defaults?.maxConcurrent ?? 4)
  if (count(() => true) >= most) return false
  // Tasks and messengers leave one place to the chats of the user, who would otherwise wait in front of the screen.
  if (comesByItself({ origin }) && count(comesByItself) >= Math.max(1, most - 1)) return false
  // And guests leave one more to the user's own tasks and messages.
  return !isGuest || count(turn => turn.isGuest) < Math.max(1, most - 2)
}

const comesByItself = ({ origin }: Pick<Turn, "origin">) => origin === "task" || origin === "channel"

const count = (isMeant: (turn: Turn) => boolean | undefined) =>
  [...busy.values()].filter(turn => !resting.has(turn.sessionKey) && isMeant(turn)).length
