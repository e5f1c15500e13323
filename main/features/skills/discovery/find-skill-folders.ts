import type { Dirent } from "node:fs"
import { readdir, realpath, stat } from "node:fs/promises"
import { basename, join } from "node:path"
import { isPathInside } from "../../../core/files/is-path-inside.ts"
import { requireResponsiveDrive } from "../../../core/files/network-drives.ts"
import { logUnreadable } from "../log-unreadable.ts"

/** A skill on the disk: its folder, with links resolved, and its `SKILL.md`. */
export interface SkillFolder {
  baseDir: string
  filePath: string
  /** Bytes of the `SKILL.md`. */
  size: number
  /** Changes whenever the `SKILL.md` does. */
  state: string
}

/**
 * Returns the skills in a folder, which can be a skill itself. Returns an empty list if the folder can't be read. If
 * `only` is set, folders with other names are left out, but links aren't.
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
    logUnreadable(root, error)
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
    // On the desktop, which is one of the roots, people have links to network drives.
    await requireResponsiveDrive(filePath)
    const file = await stat(filePath)
    if (!file.isFile()) return undefined
    const baseDir = await realpath(path)
    // The gateway ignores links to skills elsewhere as well.
    if (!isPathInside(baseDir, realRoot)) return undefined
    const { size, mtimeMs, ino } = file
    return { baseDir, filePath, size, state: `${ino}-${mtimeMs}-${size}` }
  } catch (error) {
    return logUnreadable(path, error)
  }
}

export const folderNameOf = ({ baseDir }: SkillFolder) => basename(baseDir)
