import { useCronStore } from "./cron-store.ts"

const intervalMs = 1000

let isThrottled = false
let isReloadPending = false

/** Reloads the tasks, at most once a second (a throttle): many can end at the same time. */
export function reloadTasks(): void {
  isReloadPending = isThrottled
  if (isThrottled) return
  isThrottled = true
  setTimeout(() => {
    isThrottled = false
    if (isReloadPending) reloadTasks()
  }, intervalMs)
  // Never rejects: the store has the error.
  useCronStore.getState().fetchJobs()
}
