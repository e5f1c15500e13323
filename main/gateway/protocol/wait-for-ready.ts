import { setTimeout as sleep } from "node:timers/promises"
import { logger } from "../../core/logger.ts"
import { probeGatewayChallenge } from "./probe-challenge.ts"

export interface ReadyWait {
  port: number
  getProcessExitCode(): number | null
  hasProcessExited?(): boolean
  retries?: number
  intervalMs?: number
  /** Ends with the process's next output: the gateway tells once it listens, and isn't left waiting for the interval. */
  nextOutput?(signal: AbortSignal): Promise<unknown>
  signal?: AbortSignal
}

const throwIfAborted = (signal?: AbortSignal) => {
  if (signal?.aborted) throw new Error("Gateway startup aborted")
}

async function pause({ signal, nextOutput }: ReadyWait, intervalMs: number) {
  const over = new AbortController()
  const either = AbortSignal.any(signal ? [signal, over.signal] : [over.signal])
  const ends = [sleep(intervalMs, undefined, { signal: either }), nextOutput?.(either)].filter(end => !!end)
  // The one that is not needed any more is aborted, which is no failure.
  await Promise.race(ends.map(end => end.catch(() => {})))
  over.abort()
}

export async function waitForGatewayReady(wait: ReadyWait) {
  const { port, retries = 2400, intervalMs = 200, signal } = wait
  for (let attempt = 1; attempt <= retries; attempt++) {
    throwIfAborted(signal)
    const code = wait.getProcessExitCode()
    if (code !== null || wait.hasProcessExited?.()) {
      logger.error(`Gateway process exited before ready (code=${code})`)
      throw new Error(`Gateway process exited before becoming ready (code=${code})`)
    }
    if (await probeGatewayChallenge(port)) {
      logger.debug(`Gateway ready after ${attempt} attempt(s)`)
      return
    }
    throwIfAborted(signal)
    if (attempt > 1 && attempt % 10 === 1) {
      logger.debug(`Still waiting for Gateway... (attempt ${attempt}/${retries})`)
    }
    await pause(wait, intervalMs)
    throwIfAborted(signal)
  }
  logger.error(`Gateway failed to become ready after ${retries} attempts on port ${port}`)
  throw new Error(`Gateway failed to start after ${retries} retries (port ${port})`)
}
