/** Recognises replies by which an agent says that it has nothing to tell. */

import { tidyLines } from "./tidy-lines.ts"

export const isSilentReplyText = (text: string): boolean => /^(?:HEARTBEAT_OK|NO_REPLY)$/i.test(text.trim())

export const stripSilentReplyLines = (text: string): string =>
  text && tidyLines(text.replace(/^[ \t]*(?:HEARTBEAT_OK|NO_REPLY)[ \t]*$/gim, ""))

/** Whether a reply only announces that an image is being generated. The image itself follows. */
export function isImageGenerationFiller(text: string): boolean {
  const reply = text.trim()
  if (/^(?:图片(?:正在)?生成中|正在生成(?:图片|图像)|生成中)/.test(reply)) return true
  return reply.length <= 80 && reply.includes("稍等") && /生成|generat/i.test(reply)
}
