import { cp, rm } from "node:fs/promises"

/**
 * Copies a file or folder to an unused path. If that fails, such as on a full disk or because of a named pipe, no half
 * copy remains: callers retry at each start.
 */
export async function copyWhole(source: string, target: string): Promise<void> {
  try {
    await cp(source, target, { recursive: true, force: false, errorOnExist: true, verbatimSymlinks: true })
  } catch (error) {
    // Otherwise, the path is in use meanwhile.
    const isOurs = (error as NodeJS.ErrnoException).code !== "ERR_FS_CP_EEXIST"
    if (isOurs) await rm(target, { recursive: true, force: true })
    throw error
  }
}
