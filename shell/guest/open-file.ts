import { constants } from "node:fs"
import { type FileHandle, open, readlink, realpath, stat } from "node:fs/promises"

export interface OpenedFile {
  handle: FileHandle
  /** The real path, without links. */
  path: string
  size: number
}

// Without `O_NONBLOCK`, opening a pipe that has no writer would hang. Windows doesn't have this flag.
const flags = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)

/** Opens a file and returns its real path. Throws if another file takes its place meanwhile (a race). */
export async function openFile(path: string): Promise<OpenedFile> {
  const handle = await open(path, flags)
  try {
    const opened = await handle.stat({ bigint: true })
    // Linux knows the path of the open file itself. Elsewhere, a link in the path may have changed since.
    const real = process.platform === "linux" ? readlink(`/proc/self/fd/${handle.fd}`) : realpath(path)
    const found = await stat(await real, { bigint: true })
    if (!opened.isFile() || found.ino !== opened.ino || found.dev !== opened.dev) {
      throw new Error(`${path} is no file, or was replaced just now.`)
    }
    return { handle, path: await real, size: Number(opened.size) }
  } catch (error) {
    await handle.close()
    throw error
  }
}
