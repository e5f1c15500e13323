import { onRunEvent } from "../../agent/emit.ts"
import { addScheduler, checkSchedule } from "./clock.ts"
import { sendPendingReports } from "./report.ts"
import { startDue } from "./start-due.ts"

/** Runs the tasks on schedule until the returned function is called. */
export function startTasks(): () => void {
  const removeScheduler = addScheduler(startDue)
  // A due task may have waited for a free slot, or for the end of the user's run in its chat.
  const unsubscribe = onRunEvent(({ type }) => {
    if (type === "ended") checkSchedule()
  })
  sendPendingReports()
  return () => {
    unsubscribe()
    removeScheduler()
  }
}
