import { join } from "node:path"
import { isDriveResponsive } from "../../core/files/network-drives.ts"
import { notesFileName } from "../../features/cron/job.ts"
import { cachedJobs } from "../../features/cron/jobs-file.ts"
import { workspaceSkills } from "../../features/skills/skill-folders.ts"
import { agentWorkspace, allWorkspaces, instructionFileNames } from "../../sessions/workspaces.ts"
import { isRealPathInsideIgnoringCase } from "./is-real-path-inside.ts"

/** Whether a file is part of an agent's instructions in all its chats, even where nobody is asked for permission. */
export async function isInstructionFile(file: string): Promise<boolean> {
  const names = [...instructionFileNames, ...Object.values(workspaceSkills)]
  const folders = await allWorkspaces()
  return (
    folders.some(folder => names.some(name => isRealPathInsideIgnoringCase(file, join(folder, name)))) ||
    isNotesOfTask(file)
  )
}

/** Whether a file contains the notes of a scheduled task, which reads them first and runs commands without asking. */
async function isNotesOfTask(file: string): Promise<boolean> {
  for (const { id, agentId = "main" } of cachedJobs()) {
    const folder = agentWorkspace(agentId)
    if (
      (await isDriveResponsive(folder)) &&
      isRealPathInsideIgnoringCase(file, join(folder, notesFileName(id)))
    )
      return true
  }
  return false
}
