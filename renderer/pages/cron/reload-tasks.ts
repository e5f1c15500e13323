import { useCronStore } from "./store.ts"

const pauseMs = 1000

let isPausing = false
let isWanted = false

/** Reloads the tasks, at most once a second (a throttle): many can end at the same time. */
export function reloadTasks(): void {
  isWanted = isPausing
  if (isPausing) return
  isPausing = true
  setTimeout(() => {
    isPausing = false
    if (isWanted) reloadTasks()
  }, pauseMs)
  // Never rejects: the store has the error.
  useCronStore.getState().fetchJobs()
}
