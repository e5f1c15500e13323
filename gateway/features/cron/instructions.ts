import type { RunScene } from "../feature.ts"
import { sessionKeyOf } from "./job.ts"
import { knownJobs } from "./jobs-file.ts"

/** What the agent has to know when a task begins by itself. */
export function taskInstructions({ origin, sessionKey }: RunScene): string {
  if (origin !== "task") return ""
  const job = knownJobs().find(job => sessionKeyOf(job) === sessionKey)
  const goesOut = job?.delivery.mode === "announce"
  return `This is a scheduled task: nobody follows your work, and nobody can answer a question. Your last message is its result, so say there what came out, and leave out what you did on the way.${
    goesOut ? " It is also sent to a messenger: write short plain text without Markdown." : ""
  }`
}
