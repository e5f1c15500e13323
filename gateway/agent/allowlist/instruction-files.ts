import { join } from "node:path"
import { isDriveResponsive } from "../../core/files/network-drives.ts"
import { notesOf } from "../../features/cron/job.ts"
import { cachedJobs } from "../../features/cron/jobs-file.ts"
import { workspaceSkills } from "../../features/skills/skill-folders.ts"
import { agentWorkspace, allWorkspaces } from "../../sessions/workspaces.ts"
import { workspaceFiles } from "../system-prompt.ts"
import { isPathInside } from "./is-path-inside.ts"

/** Whether a file is part of an agent's instructions in all its chats, even where nobody is asked for permission. */
export async function isInstructionFile(file: string): Promise<boolean> {
  const names = [...workspaceFiles, ...Object.values(workspaceSkills)]
  const folders = await allWorkspaces()
  return (
    folders.some(folder => names.some(name => isPathInside(join(folder, name), file))) || isNotesOfTask(file)
  )
}

/** A scheduled task reads its notes first, and runs commands without asking. */
async function isNotesOfTask(file: string): Promise<boolean> {
  for (const { id, agentId = "main" } of cachedJobs()) {
    const folder = agentWorkspace(agentId)
    if ((await isDriveResponsive(folder)) && isPathInside(join(folder, notesOf(id)), file)) return true
  }
  return false
}
