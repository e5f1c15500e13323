import { readFile } from "node:fs/promises"
import type { ContentBlock } from "@agentclientprotocol/sdk"
import type { ChatMediaItem } from "../../../common/file-refs.ts"
import type { AcpPromptRequest } from "../../../common/host/chat.ts"
import { withFileData } from "../../../common/prompt-files.ts"
import type { ComposedMessage } from "../compose-message.ts"
import { describableMediaTypes } from "../media-items.ts"
import { fitIntoMessage } from "../message-size-limit.ts"
import type { AcpState } from "./acp-state.ts"
import { authorizePromptMedia } from "./prompt-media.ts"

/**
 * Converts a prompt for the agent: text, images with their content if that fits into a message, and all other files by
 * path.
 */
export async function buildPromptBlocks(
  acp: AcpState,
  request: AcpPromptRequest,
  generation: number,
  signal?: AbortSignal,
): Promise<ContentBlock[]> {
  const { sessionKey, message = "", modelRef } = request
  const authorized = await authorizePromptMedia(acp, request, generation)
  const composed = await acp.composeMediaMessage({ sessionKey, message, modelRef, media: authorized, signal })
  const described =
    composed.mode === "native"
      ? []
      : composed.media.filter(({ mimeType }) => describableMediaTypes.has(mimeType))
  const others = composed.media.filter(item => !described.includes(item))
  const withContent = await fitIntoMessage(others.filter(isImage))
  const media = await Promise.all(others.map(item => mediaBlock(item, withContent)))
  const blocks = [...textBlocks(composed, described), ...media]
  return blocks.length > 0 ? blocks : [{ type: "text", text: "" }]
}

/**
 * The description of files for a model without vision support is a block of its own, in place of which the page shows
 * the files.
 */
function textBlocks(composed: ComposedMessage, described: ChatMediaItem[]): ContentBlock[] {
  if (composed.mode === "native") return textBlock(composed.message)
  const files = described.map(({ filePath: uri, ...file }) => ({ uri, ...file }))
  return [
    ...textBlock(composed.typed),
    { type: "text", text: composed.added, ...withFileData({ described: files }) },
  ]
}

function textBlock(text: string): ContentBlock[] {
  const trimmed = text.trim()
  return trimmed ? [{ type: "text", text: trimmed }] : []
}

const isImage = ({ mimeType }: ChatMediaItem) => mimeType.startsWith("image/")

async function mediaBlock(item: ChatMediaItem, withContent: boolean): Promise<ContentBlock> {
  const { filePath, fileName, mimeType, stagingId } = item
  if (isImage(item)) {
    const data = withContent ? await readFile(filePath, "base64") : ""
    return { type: "image", data, mimeType, uri: filePath, ...withFileData({ stagingId, fileName }) }
  }
  return { type: "resource_link", uri: filePath, name: fileName, mimeType, ...withFileData({ stagingId }) }
}
