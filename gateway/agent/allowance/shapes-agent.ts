import { join } from "node:path"
import { notesOf } from "../../features/cron/job.ts"
import { knownJobs } from "../../features/cron/jobs-file.ts"
import { workspaceSkills } from "../../features/skills/places.ts"
import { agentWorkspace, allWorkspaces } from "../../sessions/workspaces.ts"
import { workspaceFiles } from "../instructions.ts"
import { isAt } from "./is-at.ts"

/** Whether an agent is told the file in all its chats, also where nobody is asked what it may do. */
export function shapesAgent(file: string): boolean {
  const names = [...workspaceFiles, ...Object.values(workspaceSkills)]
  return (
    allWorkspaces().some(folder => names.some(name => isAt(join(folder, name), file))) || isNotesOfTask(file)
  )
}

/** A scheduled task reads its notes first, and runs commands unasked. */
const isNotesOfTask = (file: string) =>
  knownJobs().some(({ id, agentId = "main" }) => isAt(join(agentWorkspace(agentId), notesOf(id)), file))
