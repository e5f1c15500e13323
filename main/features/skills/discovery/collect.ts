import { tellUnreadable } from "../tell-unreadable.ts"
import { findSkillFolders, type SkillFolder } from "./find-folders.ts"

/** A folder with skills. Of two skills with one name the one from the earlier place is taken. */
export interface Place<Source> {
  source: Source
  root: string
  /** The names that count there. */
  only?: readonly string[]
}

/** Reads every skill of these places, in their order. One that can't be read is left out. */
export async function collectSkills<Source, Skill>(
  places: Place<Source>[],
  read: (folder: SkillFolder, source: Source) => Promise<Skill>,
  keyOf: (skill: Skill) => string,
): Promise<Skill[]> {
  const skills = new Map<string, Skill>()
  for (const { root, only, source } of places) {
    // One after another: hundreds of skills at once would hold up everything else.
    for (const folder of await findSkillFolders(root, only)) {
      const skill = await read(folder, source).catch(error => tellUnreadable(folder.filePath, error))
      const key = skill && keyOf(skill).trim().toLowerCase()
      if (key && !skills.has(key)) skills.set(key, skill)
    }
  }
  return [...skills.values()]
}
