import { constants } from "node:fs"
import { type FileHandle, open } from "node:fs/promises"

type Open = (path: string, flags: number) => Promise<FileHandle>

// Without O_NONBLOCK, opening a pipe that has no writer would never end. Windows has neither this flag nor O_NOFOLLOW.
const readFlags = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)

/**
 * Opens what the path names at this moment. Read the file's type and content through the handle, since the path may
 * lead elsewhere by then.
 */
export const openForReading = (path: string) => open(path, readFlags)

/**
 * With these flags, opening a symbolic link fails, and opening a named pipe doesn't wait for its other end. In a shared
 * folder, a colleague can put one in the place of a file at any moment.
 */
export const onlyFile = readFlags | (constants.O_NOFOLLOW ?? 0)

/** Opens a real path. Fails if a symbolic link has taken its place. */
export const openRealPath = (path: string, openFile: Open = open) => openFile(path, onlyFile)
