import { logUnreadable } from "../log-unreadable.ts"
import { findSkillFolders, type SkillFolder } from "./find-skill-folders.ts"

/** A folder with skills. If several places have a skill of the same name, the first one counts. */
export interface SkillsFolder<Source> {
  source: Source
  root: string
  /** If set, folders with other names are ignored. */
  onlyNames?: readonly string[]
}

/** Reads the skills of all places, in their order. Leaves out those that can't be read. */
export async function collectSkills<Source, Skill>(
  places: SkillsFolder<Source>[],
  read: (folder: SkillFolder, source: Source) => Promise<Skill>,
  keyOf: (skill: Skill) => string,
): Promise<Skill[]> {
  const skills = new Map<string, Skill>()
  for (const { root, onlyNames, source } of places) {
    // One after another: reading hundreds of skills at the same time would delay everything else.
    for (const folder of await findSkillFolders(root, onlyNames)) {
      const skill = await read(folder, source).catch(error => logUnreadable(folder.filePath, error))
      const key = skill && keyOf(skill).trim().toLowerCase()
      if (key && !skills.has(key)) skills.set(key, skill)
    }
  }
  return [...skills.values()]
}
