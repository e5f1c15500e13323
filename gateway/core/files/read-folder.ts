import { lstatSync, readdirSync } from "node:fs"
import { lstat, readdir } from "node:fs/promises"
import { join } from "node:path"

/**
 * Returns a folder's entries with their types. GNOME's network folders don't return the types, so Node queries each
 * entry, and throws if a colleague's program deletes one meanwhile, such as a lock file. In that case, queries them
 * again, and leaves out what is gone.
 */
export async function readFolder(folder: string) {
  try {
    return await readdir(folder, { withFileTypes: true })
  } catch {
    const queries = (await readdir(folder)).map(async name =>
      Object.assign(await lstat(join(folder, name)), { name }),
    )
    return (await Promise.allSettled(queries)).flatMap(query =>
      query.status === "fulfilled" ? query.value : [],
    )
  }
}

/** Does the same as `readFolder`, but synchronously, for worker threads. */
export function readFolderSync(folder: string) {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch {
    return readdirSync(folder).flatMap(name => {
      const status = lstatSync(join(folder, name), { throwIfNoEntry: false })
      return status ? Object.assign(status, { name }) : []
    })
  }
}
