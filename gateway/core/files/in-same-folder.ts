import { closeSync, constants, lstatSync, openSync } from "node:fs"

/**
 * Linux's `O_PATH`, which Node's constants lack. It opens a folder without permission to read it, since one can have
 * permission to write there all the same.
 */
const O_PATH = 0o10000000

/**
 * Calls `work` with a path that leads to this same folder even if a colleague replaces the folder with a link in the
 * meantime. Only Linux has such paths. Elsewhere, `work` gets the path as it is.
 */
export function inSameFolder<T>(folder: string, work: (folder: string) => T): T {
  if (process.platform !== "linux") return work(folder)
  const descriptor = openSync(folder, constants.O_DIRECTORY | O_PATH)
  const place = `/proc/self/fd/${descriptor}`
  try {
    // Without /proc, as in some containers, the folder's own path has to do.
    return work(lstatSync(place, { throwIfNoEntry: false }) ? place : folder)
  } catch (error) {
    // Names the folder's own path in errors: the other one means nothing to the user.
    const { message, path } = error as NodeJS.ErrnoException
    const ownPath = path && { path: path.replace(place, folder) }
    throw Object.assign(error as Error, { message: message.replaceAll(place, folder), ...ownPath })
  } finally {
    closeSync(descriptor)
  }
}
