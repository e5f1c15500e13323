import { followClock } from "./clock.ts"
import { sendLeftOver } from "./report.ts"
import { startDue } from "./start-due.ts"

export { addTask, listTasks, removeTask, runTask, updateTask } from "./methods.ts"

/** Tasks run by the clock until the answered function is called. */
export function startTasks(): () => void {
  const leaveClock = followClock(startDue)
  sendLeftOver()
  return leaveClock
}
