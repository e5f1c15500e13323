import { rename, rm } from "node:fs/promises"
import { getSystemErrorMessage } from "node:util"
import { atomicWritePaths } from "../../core/files/write-file-atomic.ts"
import { messageOf } from "../../core/text-of.ts"

/**
 * Replaces a file atomically: `write` fills a temporary file beside it, so that the old content survives a full disk.
 */
export async function replaceFile(path: string, write: (temporary: string) => Promise<void>): Promise<void> {
  const { target, temporary } = atomicWritePaths(path)
  try {
    await write(temporary)
    await rename(temporary, target)
  } finally {
    await rm(temporary, { force: true })
  }
}

/**
 * Returns a reason such as "permission denied", without the paths that Node adds: they are those of the temporary file,
 * which the user doesn't know.
 */
export function systemReason(error: unknown): string {
  const { errno } = error as NodeJS.ErrnoException
  return errno ? getSystemErrorMessage(errno) : messageOf(error)
}
