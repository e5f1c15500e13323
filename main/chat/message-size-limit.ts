import { stat } from "node:fs/promises"
import type { ChatMediaItem } from "../../common/file-refs.ts"

const maxBytes = 100 * 1024 * 1024

/**
 * Whether images fit into one message. Thirty photos of a good camera don't, so the gateway gets their paths instead.
 */
export async function fitIntoMessage(images: ChatMediaItem[]): Promise<boolean> {
  const files = await Promise.all(images.map(({ filePath }) => stat(filePath)))
  return files.reduce((sum, { size }) => sum + size, 0) <= maxBytes
}
