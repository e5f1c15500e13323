import { readFile } from "node:fs/promises"
import type { ContentBlock } from "@agentclientprotocol/sdk"
import type { ChatMediaItem } from "../../../common/file-refs.ts"
import type { AcpPromptRequest } from "../../../common/host/chat.ts"
import { describableMediaTypes } from "../media-items.ts"
import { authorizePromptMedia } from "./prompt-media.ts"
import type { AcpState } from "./state.ts"

/** The prompt as the agent gets it: the text, pictures with their bytes, everything else by its path. */
export async function buildPromptBlocks(
  acp: AcpState,
  request: AcpPromptRequest,
  generation: number,
): Promise<ContentBlock[]> {
  const { sessionKey, message = "", modelRef } = request
  const authorized = await authorizePromptMedia(acp, request, generation)
  const composed = await acp.composeMediaMessage({ sessionKey, message, modelRef, media: authorized })
  const media = composed.media.filter(
    ({ mimeType }) => composed.mode === "native" || !describableMediaTypes.has(mimeType),
  )
  const text = composed.message.trim()
  const blocks: ContentBlock[] = text ? [{ type: "text", text }] : []
  blocks.push(...(await Promise.all(media.map(mediaBlock))))
  return blocks.length > 0 ? blocks : [{ type: "text", text: "" }]
}

async function mediaBlock({ filePath, fileName, mimeType, stagingId }: ChatMediaItem): Promise<ContentBlock> {
  if (mimeType.startsWith("image/")) {
    const data = await readFile(filePath, "base64")
    return { type: "image", data, mimeType, uri: filePath, _meta: { tarvo: { stagingId, fileName } } }
  }
  return { type: "resource_link", uri: filePath, name: fileName, mimeType, _meta: { tarvo: { stagingId } } }
}
