import { currentConfig } from "../config/config.ts"
import type { RunInfo, RunOrigin } from "../protocol/run-events.ts"

type Waiting = { sessionKey: string; origin: RunOrigin; start: () => void }

/** The sessions in which a run is going, and who started it. */
const busy = new Map<string, RunOrigin>()
/** The busy sessions that only wait for the user. */
const resting = new Set<string>()
const waiting: Waiting[] = []

/**
 * One run per session at a time, and only so many in all; the rest wait in order. Resolves when it is the turn
 * of this one, with the function that ends the turn. `onWait` is called when it is not at once.
 */
export async function takeTurn(
  { sessionKey, origin }: RunInfo,
  signal: AbortSignal,
  onWait: () => void,
): Promise<() => void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>()
  const entry = { sessionKey, origin, start: resolve }
  const giveUp = () => {
    if (!waiting.includes(entry)) return
    waiting.splice(waiting.indexOf(entry), 1)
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
    startNext()
  }
}

/** Lets others run while a session waits for the user; the answered function ends that, and nobody waits for it. */
export function leavePlace(sessionKey: string): () => void {
  resting.add(sessionKey)
  startNext()
  return () => void resting.delete(sessionKey)
}

function startNext() {
  for (const entry of [...waiting]) {
    if (busy.has(entry.sessionKey) || !hasPlace(entry.origin)) continue
    waiting.splice(waiting.indexOf(entry), 1)
    busy.set(entry.sessionKey, entry.origin)
    entry.start()
  }
}

/** Whether a run would begin at once, in a session where nothing is going. */
export function hasPlace(origin: RunOrigin): boolean {
  const most = Math.max(1, currentConfig().agents?.defaults?.maxConcurrent ?? 4)
  return busy.size - resting.size < most && (!comesByItself(origin) || hasPlaceBesideChats(most))
}

const comesByItself = (origin: RunOrigin) => origin === "task" || origin === "channel"

/** Tasks and messengers leave one place to the chats of the user, who would otherwise wait in front of the screen. */
const hasPlaceBesideChats = (most: number) =>
  [...busy.values()].filter(comesByItself).length < Math.max(1, most - 1)
