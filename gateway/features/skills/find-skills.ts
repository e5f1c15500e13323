import { type Dirent, existsSync, readdirSync } from "node:fs"
import { join } from "node:path"
import { currentConfig } from "../../config/config.ts"
import { isOnNetworkDrive } from "../../core/files/network-drives.ts"
import { parseSessionKey } from "../../sessions/session-key.ts"
import { isUnresponsive } from "../../sessions/unresponsive-folders.ts"
import { agentWorkspace } from "../../sessions/workspaces.ts"
import type { RunContext } from "../feature.ts"
import { readSkill, type Skill } from "./skill.ts"
import { type SkillFolder, skillFolders } from "./skill-folders.ts"

/** Returns the skills of these workspaces and of the whole computer, as they are on disk now. */
export function findSkills(workspaces: string[]): Skill[] {
  const found = new Map<string, Skill>()
  for (const skill of skillFolders(workspaces).flatMap(skillsIn)) {
    const key = skill.key.toLowerCase()
    if (!found.has(key)) found.set(key, skill)
  }
  return [...found.values()]
}

function skillsIn(place: SkillFolder): Skill[] {
  return possibleSkillPaths(place.folder).flatMap(path => {
    try {
      return readSkill(path, place) ?? []
    } catch {
      return []
    }
  })
}

/** Returns the paths that can be skills. The folder itself can be one, too. */
function possibleSkillPaths(folder: string): string[] {
  if (isUnresponsive(folder) || !existsSync(folder)) return []
  try {
    const entries = readdirSync(folder, { withFileTypes: true }).filter(
      entry =>
        !entry.name.startsWith(".") && entry.name !== "node_modules" && !leadsToNetworkDrive(entry, folder),
    )
    return [folder, ...entries.map(({ name }) => join(folder, name))]
  } catch {
    return []
  }
}

/**
 * Whether a link leads out of the folder, to a network drive. Such a skill is ignored anyway, and reading it would
 * freeze the gateway if the drive doesn't respond.
 */
const leadsToNetworkDrive = (entry: Dirent, folder: string) =>
  entry.isSymbolicLink() && isOnNetworkDrive(join(folder, entry.name)) && !isOnNetworkDrive(folder)

/** Returns a skill's entry in the settings, or undefined if it has none. */
export function skillSettings({ key }: Skill) {
  const entries = currentConfig().skills?.entries ?? {}
  return Object.hasOwn(entries, key) ? entries[key] : undefined
}

export const isEnabled = (skill: Skill) => skillSettings(skill)?.enabled !== false

/** Returns the skills that the agent of a run can use. */
export const skillsOf = ({ sessionKey }: Pick<RunContext, "sessionKey">) =>
  findSkills([agentWorkspace(parseSessionKey(sessionKey).agentId)]).filter(isEnabled)
