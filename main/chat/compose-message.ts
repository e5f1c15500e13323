import type { ChatMediaItem } from "../../common/file-refs.ts"
import { logger } from "../core/logger.ts"
import { requestPlatformApi } from "../lumarix/platform-api.ts"
import { normalizeChatMedia } from "./media-items.ts"
import { scrubStaleMediaMarkers } from "./sessions/scrub-media-markers.ts"
import { describeMediaWithVision } from "./vision/describe-media.ts"
import { needsVisionFallback } from "./vision/needs-vision-fallback.ts"
import { visionModel } from "./vision/vision-request.ts"

interface MediaMessageRequest {
  sessionKey: string
  message: string
  modelRef?: string
  media: unknown
  /** Aborts a pending description of the media. */
  signal?: AbortSignal
}

/**
 * With the mode "native", the model gets the media themselves. Otherwise, the message already describes them: `typed`
 * is the user's own text in it, and `added` is what follows that.
 */
export type ComposedMessage = { message: string; media: ChatMediaItem[] } & (
  | { mode: "native" }
  | { mode: "lumarix-fallback"; typed: string; added: string }
)

export type ComposeMediaMessage = (request: MediaMessageRequest) => Promise<ComposedMessage>

export const composeMediaMessage = createMediaComposer(requestPlatformApi)

export function createMediaComposer(askPlatform: typeof requestPlatformApi): ComposeMediaMessage {
  return async ({ sessionKey, message, modelRef, media: given, signal }) => {
    const media = normalizeChatMedia(given)
    if (!needsVisionFallback(modelRef, media)) return { mode: "native", message, media }

    const count = await scrubStaleMediaMarkers(sessionKey)
    if (count > 0) {
      logger.info(`[chat:sendWithMedia] Scrubbed ${count} stale media marker message(s) before fallback send`)
    }
    const description = await describeMediaWithVision(media, askPlatform, signal)
    const typed = message.trim()
    const added = [typed ? "" : wordlessTask, note, description, buildCurrentMediaNote(media)]
      .filter(Boolean)
      .join("\n")
    return {
      mode: "lumarix-fallback",
      message: [typed, added].filter(Boolean).join("\n"),
      media,
      typed,
      added,
    }
  }
}

const wordlessTask = "请根据附件内容回答。"
const note = `[系统已使用 ${visionModel} 理解用户本轮上传的图片/视频/音频。主对话模型只需要基于下面的理解结果继续回答，并忽略历史上下文中旧的媒体附件标记（media attached）。]`
const currentMedia =
  "[Current uploaded media files for tool/skill use. These are the original local files from this user turn. If the user asks a skill or tool to use the uploaded media as reference images, reference videos, or reference audio, upload these paths or pass them to local-file arguments. Do not treat them as stale history media.]"

function buildCurrentMediaNote(media: readonly ChatMediaItem[]): string {
  const lines = media.map(({ fileName, mimeType, filePath }) => `${fileName} (${mimeType}): ${filePath}`)
  return [currentMedia, ...lines].join("\n")
}
