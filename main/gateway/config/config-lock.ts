import { AsyncLocalStorage } from "node:async_hooks"

/** Travels with everything that a locked task starts, timers included, so it is switched off at the release. */
interface Hold {
  isHeld: boolean
}

const currentHold = new AsyncLocalStorage<Hold>()
let lastTask: Promise<unknown> = Promise.resolve()

/**
 * One read-change-write of the gateway's files at a time, in the order of the calls. A task that already runs
 * under the lock may call others that take it.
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
