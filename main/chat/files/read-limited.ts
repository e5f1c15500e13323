import { isUtf8 } from "node:buffer"
import type { FileHandle } from "node:fs/promises"
import type { BinaryFile, FileFailure, TextFile } from "../../../common/host/files.ts"
import { decodeText } from "../../core/files/decode-text.ts"
import { isHeavySvg } from "./is-heavy-svg.ts"

export const maxTextBytes = 2 * 1024 * 1024
const maxBinaryBytes = 50 * 1024 * 1024
const chunkBytes = 64 * 1024
const binaryCheckBytes = 8192

interface FileFacts {
  /** Bytes, as the file's status says. The file may have grown since. */
  size: number
  mimeType: string
  readOnly: boolean
}

/** PDF files need a check of their own, since they can begin with pages of readable code. */
const isBinary = (bytes: Buffer) =>
  bytes.subarray(0, binaryCheckBytes).includes(0) || bytes.subarray(0, 5).toString("latin1") === "%PDF-"

export async function readText(file: FileHandle, facts: FileFacts): Promise<TextFile> {
  const bytes = await readLimited(file, facts.size, maxTextBytes)
  if (!Buffer.isBuffer(bytes)) return bytes
  const size = bytes.length
  if (isBinary(bytes)) return { ok: false, error: "binary", size }
  return {
    ok: true,
    content: await decodeText(bytes),
    mimeType: facts.mimeType,
    size,
    // The encoding of any other text is a guess. Writing it back could damage all characters beyond ASCII.
    readOnly: facts.readOnly || !isUtf8(bytes),
  }
}

/** `maxBytes` comes from the page. Anything but a number stands for the maximum. */
export async function readBinary(
  file: FileHandle,
  facts: FileFacts,
  maxBytes?: unknown,
): Promise<BinaryFile> {
  const wanted = Number.isFinite(maxBytes) ? (maxBytes as number) : maxBinaryBytes
  const limit = Math.floor(Math.min(maxBinaryBytes, Math.max(1, wanted)))
  const data = await readLimited(file, facts.size, limit)
  if (!Buffer.isBuffer(data)) return data
  const { length: size } = data
  if (facts.mimeType === "image/svg+xml" && isHeavySvg(data)) return { ok: false, error: "noPreview", size }
  return { ok: true, data, mimeType: facts.mimeType, size, readOnly: facts.readOnly }
}

async function readLimited(file: FileHandle, size: number, limit: number): Promise<Buffer | FileFailure> {
  if (size > limit) return { ok: false, error: "tooLarge", size }
  const chunks: Buffer[] = []
  let done = 0
  while (done <= limit) {
    const chunk = Buffer.allocUnsafe(Math.min(chunkBytes, limit + 1 - done))
    const { bytesRead } = await file.read(chunk, 0, chunk.length, done)
    if (!bytesRead) return Buffer.concat(chunks)
    chunks.push(chunk.subarray(0, bytesRead))
    done += bytesRead
  }
  return { ok: false, error: "tooLarge", size: done }
}
