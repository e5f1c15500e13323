import { createWriteStream } from "node:fs"
import { mkdir } from "node:fs/promises"
import { dirname, join } from "node:path"
import { pipeline } from "node:stream/promises"
import { type Entry, fromBufferPromise, getFileNameLowLevel } from "yauzl"
import { messageOf } from "../../../core/text-of.ts"
import { type ArchiveEntry, createEntryCheck, isFolder } from "./check-entry.ts"

/** Unpacks a zip archive into an empty folder. */
export async function unpack(archive: Buffer, folder: string): Promise<void> {
  const check = createEntryCheck()
  // Without `decodeStrings`, the library doesn't check the names. It would do so before our own check, with other
  // messages.
  const zip = await fromBufferPromise(archive, { decodeStrings: false, lazyEntries: true }).catch(
    throwUnpackError,
  )
  const entries = zip.eachEntry()
  for (;;) {
    const next = await entries.next().catch(throwUnpackError)
    if (next.done) return
    const entry = describe(next.value)
    check(entry)
    const path = join(folder, entry.name)
    await mkdir(isFolder(entry) ? path : dirname(path), { recursive: true })
    if (isFolder(entry)) continue
    const content = await zip.openReadStreamPromise(next.value).catch(throwUnpackError)
    // Of the permissions, only that to execute the file is kept.
    const mode = entry.mode & 0o111 ? 0o755 : 0o644
    // Replaces no file: a colleague can put a link to one of the user's folders in the place of the new one.
    await pipeline(content, createWriteStream(path, { mode, flags: "wx" })).catch(throwUnpackError)
  }
}

function describe(entry: Entry): ArchiveEntry {
  const { generalPurposeBitFlag, fileNameRaw, extraFields, uncompressedSize, externalFileAttributes } = entry
  return {
    name: getFileNameLowLevel(generalPurposeBitFlag, fileNameRaw, extraFields, false),
    size: uncompressedSize,
    mode: externalFileAttributes >>> 16,
  }
}

/** Throws an error of the disk as it is, and any other one as that of a corrupt archive. */
function throwUnpackError(error: Error): never {
  if ("syscall" in error) throw error
  throw new Error(`Skill archive is damaged: ${messageOf(error)}`, { cause: error })
}
