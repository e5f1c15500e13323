import type { RunScene } from "../feature.ts"
import { sessionKeyOf } from "./job.ts"
import { knownJobs } from "./jobs-file.ts"

const taskOf = ({ sessionKey }: RunScene) => knownJobs().find(job => sessionKeyOf(job) === sessionKey)

/** What the agent has to know when a task begins by itself, and when the user answers its result. */
export function taskInstructions(run: RunScene): string {
  const task = taskOf(run)
  if (run.origin === "task") return [alone, task && nextRun(task.id)].filter(Boolean).join("\n")
  return task ? lastingChange : ""
}

const alone =
  "This is a scheduled task: nobody follows your work, and nobody can answer a question. Your last message is its result, so say there what came out, and leave out what you did on the way."

const nextRun = (id: string) =>
  `You know nothing of its earlier runs. Where it depends on them, first read task-${id}.md in the folder of this chat, and keep there what the next run has to know.`

const lastingChange =
  "In this chat a scheduled task tells its results. Its next runs know nothing of what is said here: a lasting change belongs into the task's message, under Cron Tasks. Write out for the user what to enter there."

/** Whether the result of a task is sent to a messenger. */
export const isReported = (run: RunScene): boolean =>
  run.origin === "task" && taskOf(run)?.delivery.mode === "announce"
