import { constants } from "node:fs"
import { lstat, open, readlink, realpath } from "node:fs/promises"
import { dirname } from "node:path"
import { setTimeout } from "node:timers/promises"
import { onlyFile } from "../../chat/files/open-for-reading.ts"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { failure } from "./failure.ts"

/**
 * Opens a file below a folder, or none: in a shared one, a colleague can put a link to `~/.bash_profile` or a private
 * file in the place of a note, or of its folder, at any moment.
 */
export async function openInside(folder: string, path: string, flags = constants.O_RDONLY) {
  if (await isBehindLink(folder, path)) throw failure("outsideVault")
  const root = await realpath(folder)
  const file = await openWhenFree(path, flags | onlyFile)
  // Of an open file, Linux tells the real place, on a drive that ignores case perhaps with other capitals.
  const place = await readlink(`/proc/self/fd/${file.fd}`).catch(() => undefined)
  if (!place || isPathInside(place.toLowerCase(), root.toLowerCase())) return file
  await file.close()
  throw failure("outsideVault")
}

/**
 * Opens a file. If another computer has cached it through this one's file server, the system has to ask for it back
 * first. With `O_NONBLOCK`, it refuses until then.
 */
async function openWhenFree(path: string, flags: number) {
  for (let tries = 1; ; tries++) {
    try {
      return await open(path, flags)
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EAGAIN" || tries === 50) throw error
      await setTimeout(100)
    }
  }
}

/** Whether a path is a link, or below one in the vault. The page lists no notes there. */
export async function isBehindLink(vault: string, path: string): Promise<boolean> {
  if (path.length <= vault.length) return false
  const entry = await lstat(path).catch(() => undefined)
  return entry?.isSymbolicLink() || isBehindLink(vault, dirname(path))
}
