import { win32 } from "node:path"

const maxFileBytes = 20 * 1024 * 1024
const maxTotalBytes = 200 * 1024 * 1024
const maxFiles = 2000

/** What an archive says about one of its files or folders. */
export interface ArchiveEntry {
  name: string
  size: number
  /** The file's type and permissions, if the archive was made on a system that has them. */
  mode: number
}

export const isFolder = ({ name }: ArchiveEntry) => name.endsWith("/")

/**
 * Returns a check for the entries of one archive, to be called before each is written. It throws if an entry is unsafe,
 * or if the archive exceeds a limit.
 */
export function createEntryCheck(): (entry: ArchiveEntry) => void {
  let files = 0
  let total = 0
  return entry => {
    const { name, size, mode } = entry
    if (!isSafePath(name)) throw new Error("Skill archive contains an unsafe path")
    if (!isFolder(entry)) {
      if (!Number.isSafeInteger(size) || size < 0) throw new Error("Skill archive file size is invalid")
      if (size > maxFileBytes) throw new Error("Skill archive file is too large")
      if (++files > maxFiles) throw new Error("Skill archive contains too many files")
      total += size
      if (total > maxTotalBytes) throw new Error("Skill archive extracted size is too large")
    }
    if ((mode & 0o170000) === 0o120000) throw new Error("Skill archive contains a symbolic link")
  }
}

/** Whether a name leads to a place below the folder, whatever the operating system. */
function isSafePath(name: string): boolean {
  if (win32.isAbsolute(name)) return false
  return name
    .replace(/\/$/, "")
    .split("/")
    .every(part => part !== "" && part !== "." && part !== "..")
}
