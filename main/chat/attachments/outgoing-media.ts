import type { Stats } from "node:fs"
import { realpath, stat } from "node:fs/promises"
import { join } from "node:path"
import { isPlainObject } from "../../../common/plain-object.ts"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { getBrantlixConfigDir, getBrantlixStateDir } from "../../gateway/config/paths.ts"
import { openRealPath } from "../files/open-for-reading.ts"
import { readBinary } from "../files/read-limited.ts"
import { attachmentTypeOf } from "../mime-types.ts"
import { findManagedMediaRoots } from "./media-roots.ts"
import { parseOutgoingMediaUrl } from "./outgoing-media-url.ts"
import { referenceToPath, validateAttachmentReference } from "./reference.ts"

const maxRecordBytes = 64 * 1024

interface OutgoingMediaRequest {
  uri: string
  expectedSessionKey?: string
  transcriptMessageId?: string | undefined
  stateDir?: string
  configDir?: string
  /** The file has to be in one of these folders. Determined automatically if absent. */
  managedMediaRoots?: readonly string[]
}

interface OutgoingMedia {
  path: string
  mimeType: string
  size: number
  /** The folder that proves that the file is the gateway's. No caller reads it yet. */
  authorizationRoot: string
}

/**
 * Returns the file that the gateway offers under a URL, or undefined if the gateway's own record of it doesn't match.
 * Never rejects.
 */
export async function readOutgoingMediaRecord(
  request: OutgoingMediaRequest,
): Promise<OutgoingMedia | undefined> {
  try {
    return await findOutgoingMedia(request)
  } catch {
    return undefined
  }
}

async function findOutgoingMedia({
  uri,
  expectedSessionKey,
  transcriptMessageId,
  stateDir = getBrantlixStateDir(),
  configDir = getBrantlixConfigDir(),
  managedMediaRoots,
}: OutgoingMediaRequest): Promise<OutgoingMedia | undefined> {
  const address = parseOutgoingMediaUrl(validateAttachmentReference(uri))
  if (!address || (expectedSessionKey !== undefined && address.sessionKey !== expectedSessionKey)) return
  const record = await readRecord(
    join(stateDir, "media", "outgoing", "records", `${address.attachmentId}.json`),
  )
  const { attachmentId, sessionKey, messageId, original } = record
  if (attachmentId !== address.attachmentId || sessionKey !== address.sessionKey) return
  if (
    transcriptMessageId !== undefined &&
    typeof messageId === "string" &&
    messageId !== transcriptMessageId
  ) {
    return
  }
  if (!isPlainObject(original)) return

  const reference = validateAttachmentReference(original.path)
  const path = await realpath(referenceToPath(reference, stateDir))
  const roots = managedMediaRoots ?? (await findManagedMediaRoots([stateDir, configDir]))
  const authorizationRoot = roots.find(root => isPathInside(path, root))
  const file: Stats = await stat(path)
  if (!authorizationRoot || !file.isFile()) return
  const { contentType } = original
  const mimeType = typeof contentType === "string" && contentType ? contentType : attachmentTypeOf(path)
  return { path, mimeType, size: file.size, authorizationRoot }
}

async function readRecord(path: string): Promise<Record<string, unknown>> {
  const handle = await openRealPath(path)
  try {
    const stats = await handle.stat()
    if (!stats.isFile()) throw new Error("No record")
    const file = await readBinary(handle, { size: stats.size, mimeType: "", readOnly: true }, maxRecordBytes)
    const record: unknown = file.ok && JSON.parse(Buffer.from(file.data).toString())
    if (!isPlainObject(record)) throw new Error("No record")
    return record
  } finally {
    await handle.close()
  }
}
