import { AsyncLocalStorage } from "node:async_hooks"

/**
 * A task's hold on the lock, inherited by all that the task starts, timers included. `isHeld` becomes false at the
 * release, so that whatever outlives the task has to take the lock itself.
 */
interface Hold {
  isHeld: boolean
}

const currentHold = new AsyncLocalStorage<Hold>()
let lastTask: Promise<unknown> = Promise.resolve()

/**
 * Runs one read-change-write of the gateway's files at a time (a lock), in the order of the calls. A task that holds
 * the lock can call others that take it.
 */
export function withConfigLock<T>(task: () => Promise<T>): Promise<T> {
  if (currentHold.getStore()?.isHeld) return task()
  const hold: Hold = { isHeld: true }
  const result = lastTask
    .then(() => currentHold.run(hold, task))
    .finally(() => {
      hold.isHeld = false
    })
  lastTask = result.catch(() => {})
  return result
}
