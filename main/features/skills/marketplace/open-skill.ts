/*
 * Finds an installed skill's folder and has the system open it, or the file that describes the
 * skill. Both exported functions get the folder from `findFolder`, which tries the most specific
 * information first, and hand a path to `open`.
 */
import { existsSync } from "node:fs"
import { join } from "node:path"
import { shell } from "#shell"
import type { SkillLocation } from "../../../../common/host/skills.ts"
import { isFileName } from "../../../core/files/is-file-name.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { listManagedSkills } from "../discovery/local-skills.ts"
import { managedFolder } from "./installed-skills.ts"

const readmes = ["SKILL.md", "README.md", "skill.md", "readme.md"]

export const openSkillFolder = async (location: SkillLocation) => open(await findFolder(location))

export async function openSkillReadme(location: SkillLocation): Promise<void> {
  const folder = await findFolder(location)
  // The first existing name in the order of `readmes` wins. Without any of them, the folder itself
  // is opened.
  await open(readmes.map(name => join(folder, name)).find(path => existsSync(path)) ?? folder)
}

async function open(path: string): Promise<void> {
  // A failure arrives as a text in the resolved value, so it has to be turned into an error for
  // callers to notice it.
  const problem = await shell.openPath(path)
  if (problem) throw new Error(problem)
}

async function findFolder({ skillKey, slug, baseDir }: SkillLocation): Promise<string> {
  // A given folder counts only if it holds a SKILL.md. Otherwise the key and the slug are tried.
  if (typeof baseDir === "string" && existsSync(join(baseDir, "SKILL.md"))) return baseDir
  // Names that aren't plain file names, such as `..`, are dropped before they become part of a
  // path.
  const names = [trimmedText(skillKey), trimmedText(slug)]
    .filter(name => name !== undefined)
    .filter(isFileName)
  const folder = names.map(managedFolder).find(path => existsSync(path))
  if (folder) return folder
  const wanted = new Set(names.map(name => name.toLowerCase()))
  const skill = (await listManagedSkills()).find(({ name }) => wanted.has(name.toLowerCase()))
  if (!skill) throw new Error("Skill directory not found")
  return skill.baseDir
}
