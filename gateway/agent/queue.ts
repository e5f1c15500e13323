import { currentConfig } from "../config/config.ts"

type Waiting = { sessionKey: string; start: () => void }

const busy = new Set<string>()
const waiting: Waiting[] = []

/**
 * One run per session at a time, and only so many in all; the rest wait in order. Resolves when it is the turn
 * of this one, with the function that ends the turn. `onWait` is called when it is not at once.
 */
export async function takeTurn(
  sessionKey: string,
  signal: AbortSignal,
  onWait: () => void,
): Promise<() => void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>()
  const entry = { sessionKey, start: resolve }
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

function startNext() {
  const most = Math.max(1, currentConfig().agents?.defaults?.maxConcurrent ?? 4)
  for (const entry of [...waiting]) {
    if (busy.size >= most) return
    if (busy.has(entry.sessionKey)) continue
    waiting.splice(waiting.indexOf(entry), 1)
    busy.add(entry.sessionKey)
    entry.start()
  }
}
