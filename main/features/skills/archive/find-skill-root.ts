import { basename, dirname } from "node:path"
import { listFiles } from "../list-files.ts"

/** Returns the folder of the skill: the unpacked one itself, or the one folder in it that has the `SKILL.md`. */
export async function findSkillRoot(folder: string): Promise<string> {
  const roots = (await listFiles(folder)).filter(path => basename(path) === "SKILL.md").map(dirname)
  const [root] = roots
  if (!root || roots.length > 1 || (root !== folder && dirname(root) !== folder)) {
    throw new Error("Skill archive must contain one SKILL.md root")
  }
  return root
}
