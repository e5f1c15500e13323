import type { NormalizedMessage } from "@larksuiteoapi/node-sdk"
import { type Incoming, withAttachmentNote } from "../channel.ts"

/** The two types of messages with text. The second one has formatting. */
const textTypes = ["text", "post"]
/** Finds the placeholders of images and files in a text: `![image](img_v3_a-b)` and `<file key="a"/>`. */
const placeholders = /!\[image\]\(img_[^)]*\)|<file key="[^"]*"\/>/g

export function incomingOf(message: NormalizedMessage): Incoming {
  const { messageId, senderId, chatId, chatType, mentionedBot, content, resources, rawContentType } = message
  const files = resources.map(({ type }) => type)
  const words = textTypes.includes(rawContentType) ? content.replace(placeholders, "").trim() : ""
  const common = { id: messageId, sender: { id: senderId }, text: withAttachmentNote(files, words) }
  if (chatType === "p2p") return { ...common, to: `user:${senderId}` }
  return { ...common, group: { id: chatId, isForBot: mentionedBot }, to: `chat:${chatId}` }
}
