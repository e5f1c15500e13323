import type { Dirent } from "node:fs"
import { readdir, realpath, stat } from "node:fs/promises"
import { basename, join } from "node:path"
import { isPathInside } from "../../../core/files/is-path-inside.ts"
import { requireResponsiveDrive } from "../../../core/files/network-drives.ts"
import { tellUnreadable } from "../tell-unreadable.ts"

/** A skill on the disk: its folder, links followed, and its SKILL.md. */
export interface SkillFolder {
  baseDir: string
  filePath: string
  /** Of the SKILL.md. */
  size: number
  /** Another one once the SKILL.md has changed. */
  state: string
}

/**
 * The skills in a folder, which can be one itself; none when it can't be read. `only` are the names that count, links
 * aside.
 */
export async function findSkillFolders(root: string, only?: readonly string[]): Promise<SkillFolder[]> {
  try {
    await requireResponsiveDrive(root)
    const realRoot = await realpath(root)
    const entries = await readdir(realRoot, { withFileTypes: true })
    const names = entries.filter(entry => mayBeSkill(entry, only)).map(({ name }) => name)
    const found = await Promise.all(["", ...names].map(name => skillAt(join(realRoot, name), realRoot)))
    return found.filter(folder => folder !== undefined)
  } catch (error) {
    tellUnreadable(root, error)
    return []
  }
}

function mayBeSkill(entry: Dirent, only: readonly string[] | undefined): boolean {
  if (entry.name.startsWith(".") || entry.name === "node_modules") return false
  return entry.isSymbolicLink() || (entry.isDirectory() && (only?.includes(entry.name) ?? true))
}

async function skillAt(path: string, realRoot: string): Promise<SkillFolder | undefined> {
  try {
    const filePath = join(path, "SKILL.md")
    const file = await stat(filePath)
    if (!file.isFile()) return undefined
    const baseDir = await realpath(path)
    // The gateway doesn't use what lies elsewhere either.
    if (!isPathInside(baseDir, realRoot)) return undefined
    const { size, mtimeMs, ino } = file
    return { baseDir, filePath, size, state: `${ino}-${mtimeMs}-${size}` }
  } catch (error) {
    return tellUnreadable(path, error)
  }
}

export const folderNameOf = ({ baseDir }: SkillFolder) => basename(baseDir)
