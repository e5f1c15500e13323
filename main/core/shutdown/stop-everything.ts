import { setTimeout as delay } from "node:timers/promises"
import { logger } from "../logger.ts"
import type { ShutdownTask } from "./shutdown-tasks.ts"

interface StopTimeouts {
  /** Milliseconds, for all calls of `stop` together. */
  orderly: number
  /** Milliseconds, for all calls of `forceStop` that follow. */
  forced: number
}

const defaultTimeouts: StopTimeouts = { orderly: 5000, forced: 1000 }

/** Stops all tasks, and forces those that fail or take too long. Never rejects. */
export async function stopEverything(tasks: ShutdownTask[], timeouts = defaultTimeouts): Promise<void> {
  const running = new Set(tasks)
  const stopping = tasks.map(async task => {
    try {
      await task.stop()
      running.delete(task)
    } catch (error) {
      logger.warn(`${task.name} error during quit:`, error)
    }
  })
  if (!(await isDoneWithin(stopping, timeouts.orderly))) {
    logger.warn("Gateway shutdown timed out during app quit; proceeding with forced quit")
  }
  await isDoneWithin(forceStop(running), timeouts.forced)
}

/** Forces the tasks to stop. Whatever still runs afterwards would outlive the application. */
export function forceStop(tasks: Iterable<ShutdownTask>): Promise<void>[] {
  return Array.from(tasks, async task => {
    try {
      await task.forceStop?.()
    } catch (error) {
      logger.warn(`${task.name}: the forced end failed:`, error)
    }
  })
}

export async function isDoneWithin(work: Promise<void>[], milliseconds: number): Promise<boolean> {
  const timer = new AbortController()
  try {
    return await Promise.race([
      Promise.all(work).then(() => true),
      delay(milliseconds, false, { signal: timer.signal }),
    ])
  } finally {
    timer.abort()
  }
}
