import type { NormalizedMessage } from "@larksuiteoapi/node-sdk"
import type { Incoming } from "../channel.ts"

/** Both kinds of written messages; the second has bold words and the like. */
const written = ["text", "post"]

export function incomingOf(message: NormalizedMessage): Incoming {
  const { messageId, senderId, chatId, chatType, mentionedBot, content, resources, rawContentType } = message
  const isText = written.includes(rawContentType) && !resources.length
  const common = { id: messageId, sender: { id: senderId }, text: isText ? content.trim() : undefined }
  if (chatType === "p2p") return { ...common, to: `user:${senderId}` }
  return { ...common, group: { id: chatId, isForBot: mentionedBot }, to: `chat:${chatId}` }
}
