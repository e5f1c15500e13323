import { onRunEvent } from "../../agent/emit.ts"
import { followClock, lookAtClock } from "./clock.ts"
import { sendLeftOver } from "./report.ts"
import { startDue } from "./start-due.ts"

export { addTask, listTasks, removeTask, runTask, updateTask } from "./methods.ts"

/** Tasks run by the clock until the answered function is called. */
export function startTasks(): () => void {
  const leaveClock = followClock(startDue)
  // A task that is due can have waited for this place, or for the end of what the user asked in its chat.
  const stopListening = onRunEvent(({ type }) => {
    if (type === "ended") lookAtClock()
  })
  sendLeftOver()
  return () => {
    stopListening()
    leaveClock()
  }
}
