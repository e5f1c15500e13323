import { rename, rm } from "node:fs/promises"
import { getSystemErrorMessage } from "node:util"
import { placesFor } from "../../core/files/write-file-atomic.ts"
import { messageOf } from "../../core/text-of.ts"

/** `write` fills a file beside the chosen one, so that a full disk doesn't cost what was there. */
export async function replaceFile(path: string, write: (temporary: string) => Promise<void>): Promise<void> {
  const { target, temporary } = placesFor(path)
  try {
    await write(temporary)
    await rename(temporary, target)
  } finally {
    await rm(temporary, { force: true })
  }
}

/** "permission denied", without the paths that Node adds: the user knows another one than the temporary file's. */
export function systemReason(error: unknown): string {
  const { errno } = error as NodeJS.ErrnoException
  return errno ? getSystemErrorMessage(errno) : messageOf(error)
}
