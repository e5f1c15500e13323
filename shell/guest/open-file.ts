import { constants } from "node:fs"
import { type FileHandle, open, readlink, realpath, stat } from "node:fs/promises"

interface OpenedFile {
  handle: FileHandle
  /** The real one. */
  path: string
  size: number
}

// A pipe without a writer would otherwise never open. Windows has no such flag.
const flags = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)

/** Opens a file and tells its real path: whatever takes its place on the disk meanwhile is not read. */
export async function openFile(path: string): Promise<OpenedFile> {
  const handle = await open(path, flags)
  try {
    const opened = await handle.stat({ bigint: true })
    // Linux tells it of the opened file itself. Elsewhere a link on the way may have changed since.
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
