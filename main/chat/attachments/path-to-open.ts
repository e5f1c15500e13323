import { createHash } from "node:crypto"
import { createReadStream } from "node:fs"
import { chmod, copyFile, mkdir, rm, stat } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { isDriveResponsive, requireResponsiveDrive } from "../../core/files/network-drives.ts"
import { isStagedFile, markOriginalOpened, readOriginalPath, wasOriginalOpened } from "./original-paths.ts"

/** Bytes. Comparing or copying more would keep the user waiting. */
const maxReadBytes = 512 * 1024 * 1024

/**
 * Returns the path that another program gets for a file. For a staged copy, this is the user's original if it is still
 * the same or was opened from here before, and a read-only copy otherwise: the user would never find again what they
 * save in the staged copy.
 */
export async function pathToOpen(path: string): Promise<string> {
  await requireResponsiveDrive(path)
  if (!(await isStagedFile(path))) return path
  const original = await readOriginalPath(path)
  if (
    original &&
    (await isDriveResponsive(original)) &&
    !(await isStagedFile(original)) &&
    (await isStillSame(original, path))
  )
    return original
  // Without a second copy, the staged one itself becomes read-only.
  const copy = await copyForUser(path).catch(() => path)
  // On a file system without such permissions, the file still opens.
  await chmod(copy, 0o400).catch(() => {})
  return copy
}

/**
 * Copies a staged copy once more, unless it is too large, so that the first one can stay writable: whatever the agent
 * copies from it has the same permissions.
 */
async function copyForUser(path: string): Promise<string> {
  if ((await stat(path)).size > maxReadBytes) return path
  const copy = join(dirname(path), "read-only", basename(path))
  await mkdir(dirname(copy), { recursive: true, mode: 0o700 })
  await rm(copy, { force: true })
  await copyFile(path, copy)
  return copy
}

/** Whether the original has the copy's content, or was opened from here before and may have been changed since. */
async function isStillSame(original: string, copy: string): Promise<boolean> {
  try {
    const [found, { size }] = await Promise.all([stat(original), stat(copy)])
    if (!found.isFile()) return false
    if (await wasOriginalOpened(copy)) return true
    if (found.size !== size || size > maxReadBytes) return false
    const [one, other] = await Promise.all([checksum(original), checksum(copy)])
    if (one === other) await markOriginalOpened(copy)
    return one === other
  } catch {
    return false
  }
}

async function checksum(path: string): Promise<string> {
  const hash = createHash("sha256")
  for await (const chunk of createReadStream(path)) hash.update(chunk)
  return hash.digest("hex")
}
