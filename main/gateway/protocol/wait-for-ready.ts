import { setTimeout as sleep } from "node:timers/promises"
import { logger } from "../../core/logger.ts"
import { probeGatewayChallenge } from "./probe-challenge.ts"

export interface ReadyWait {
  port: number
  getProcessExitCode(): number | null
  hasProcessExited?(): boolean
  retries?: number
  intervalMs?: number
  /** The gateway writes something once it listens, and is then probed immediately instead of after the interval. */
  firstOutput?: Promise<unknown>
  signal?: AbortSignal
}

const throwIfAborted = (signal?: AbortSignal) => {
  if (signal?.aborted) throw new Error("Gateway startup aborted")
}

/**
 * Waits until a new gateway process accepts connections. It continues to load after that: `gatewayReady` in the
 * manager's status tells when it is done. Throws if the process exits or the retries are used up.
 */
export async function waitForGatewayReady(wait: ReadyWait) {
  const { port, retries = 2400, intervalMs = 200, signal } = wait
  let output = wait.firstOutput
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
    const interval = sleep(intervalMs, false, { signal })
    const hasOutput = await Promise.race([interval, output ?? interval]).catch(() => throwIfAborted(signal))
    // Shortens only one interval: output that has already come would end every later one immediately.
    if (hasOutput) output = undefined
  }
  logger.error(`Gateway failed to become ready after ${retries} attempts on port ${port}`)
  throw new Error(`Gateway failed to start after ${retries} retries (port ${port})`)
}
