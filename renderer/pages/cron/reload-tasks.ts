import { useCronStore } from "./store.ts"

const pauseMs = 1000

let isPausing = false
let isWanted = false

/** Loads the tasks anew now or, when many of them end together, within a second. */
export function reloadTasks(): void {
  isWanted = isPausing
  if (isPausing) return
  isPausing = true
  setTimeout(() => {
    isPausing = false
    if (isWanted) reloadTasks()
  }, pauseMs)
  // A failure stands in the store.
  useCronStore.getState().fetchJobs()
}
