import { realpath, stat } from "node:fs/promises"
import { expandTildePath } from "../../core/files/expand-tilde.ts"
import { requireResponsiveDrive } from "../../core/files/network-drives.ts"

/** Returns a folder's real path. Throws an error that begins with `label` if the path leads to something else. */
export async function realDirectory(path: string, label: string): Promise<string> {
  const folder = expandTildePath(path)
  await requireResponsiveDrive(folder)
  const real = await realpath(folder)
  if ((await stat(real)).isDirectory()) return real
  throw Object.assign(new Error(`${label} must be a directory`), { code: "ENOTDIR" })
}
