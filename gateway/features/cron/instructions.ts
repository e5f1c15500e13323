import type { RunScene } from "../feature.ts"
import { sessionKeyOf } from "./job.ts"
import { knownJobs } from "./jobs-file.ts"

/** What the agent has to know when a task begins by itself. */
export const taskInstructions = ({ origin }: RunScene): string =>
  origin === "task"
    ? "This is a scheduled task: nobody follows your work, and nobody can answer a question. Your last message is its result, so say there what came out, and leave out what you did on the way."
    : ""

/** Whether the result of a task is sent to a messenger. */
export const isReported = ({ origin, sessionKey }: RunScene): boolean =>
  origin === "task" &&
  knownJobs().some(job => sessionKeyOf(job) === sessionKey && job.delivery.mode === "announce")
