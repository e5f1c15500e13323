import { constants } from "node:fs"
import { type FileHandle, open } from "node:fs/promises"

type Open = (path: string, flags: number) => Promise<FileHandle>

// A pipe without a writer would otherwise never open. Windows has neither flag.
const readFlags = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)

/** Opens what the path names at this moment. What it is, and what is in it, must then come from the handle. */
export const openForReading = (path: string) => open(path, readFlags)

/** The same for a real path: should a link have taken its place, this fails. */
export const openRealPath = (path: string, openFile: Open = open) =>
  openFile(path, readFlags | (constants.O_NOFOLLOW ?? 0))
