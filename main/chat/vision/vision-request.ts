import { type FileHandle, open } from "node:fs/promises"
import { extname } from "node:path"
import type { ChatMediaItem } from "../../../common/file-refs.ts"

export const visionModel = "doubao-seed-2-0-mini-260428"

const task =
  "请理解这些图片、视频或音频，提取对后续对话有帮助的全部关键信息。请用中文输出，包含可见对象、文字、场景、动作、声音、语音内容、重要细节和不确定之处。"

/** Bytes. Divisible by three, so that the Base64 texts of all pieces can be joined. */
const pieceSize = 3 * 1024 * 1024

/**
 * Returns the JSON request with the content of the files. Encodes them piece by piece, since a video in one string
 * would block the whole application for seconds.
 */
export async function buildVisionRequest(
  media: readonly ChatMediaItem[],
  signal?: AbortSignal,
): Promise<Blob> {
  const content: (string | Blob)[] = [JSON.stringify({ type: "text", text: task })]
  for (const item of media) {
    const name = { type: "text", text: `附件: ${item.fileName} (${item.mimeType})` }
    const file = JSON.stringify(filePart(item))
    // The data belongs into the empty string at the end.
    const end = file.length - '"}}'.length
    content.push(`,${JSON.stringify(name)},${file.slice(0, end)}`)
    content.push(...(await encodeFile(item.filePath, signal)), file.slice(end))
  }
  const start = `{"model":${JSON.stringify(visionModel)},"temperature":0.2,"messages":[{"role":"user","content":[`
  return new Blob([start, ...content, "]}]}"])
}

function filePart(item: ChatMediaItem): object {
  const { mimeType } = item
  if (mimeType.startsWith("audio/")) {
    return { type: "input_audio", input_audio: { format: audioInputFormat(item), data: "" } }
  }
  const kind = mimeType.startsWith("video/") ? "video_url" : "image_url"
  return { type: kind, [kind]: { url: `data:${mimeType};base64,` } }
}

function audioInputFormat({ fileName, filePath, mimeType }: ChatMediaItem): string {
  const extension = (extname(fileName) || extname(filePath)).slice(1).toLowerCase()
  if (extension) return extension === "mpeg" ? "mp3" : extension
  if (mimeType === "audio/mpeg") return "mp3"
  if (mimeType === "audio/mp4" || mimeType === "audio/x-m4a") return "m4a"
  return mimeType.split("/")[1] || "mp3"
}

async function encodeFile(path: string, signal?: AbortSignal): Promise<Blob[]> {
  const file = await open(path)
  try {
    const pieces: Blob[] = []
    const buffer = Buffer.allocUnsafe(pieceSize)
    for (;;) {
      signal?.throwIfAborted()
      const length = await fill(buffer, file)
      if (length) pieces.push(new Blob([buffer.toString("base64", 0, length)]))
      if (length < pieceSize) return pieces
    }
  } finally {
    await file.close()
  }
}

/** Fills the buffer, unless the file ends: a read can return less, and only the last piece may be shorter. */
async function fill(buffer: Buffer, file: FileHandle): Promise<number> {
  let length = 0
  for (;;) {
    const { bytesRead } = await file.read(buffer, length, buffer.length - length)
    length += bytesRead
    if (!bytesRead || length === buffer.length) return length
  }
}
