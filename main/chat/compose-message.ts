import type { ChatMediaItem } from "../../common/file-refs.ts"
import { normalizeChatMedia } from "./media-items.ts"

interface MediaMessageRequest {
  sessionKey: string
  message: string
  modelRef?: string
  media: unknown
}

export interface ComposedMessage {
  /** "native": the model takes the media as they are. Otherwise the message describes them already. */
  mode: "native" | "lumarix-fallback"
  message: string
  media: ChatMediaItem[]
}

export type ComposeMediaMessage = (request: MediaMessageRequest) => Promise<ComposedMessage>

export const composeMediaMessage: ComposeMediaMessage = async ({ message, media }) => ({
  mode: "native",
  message,
  media: normalizeChatMedia(media),
})
