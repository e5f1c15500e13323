import type { RobotMessage } from "dingtalk-stream"
import { type Incoming, withAttachmentNote } from "../channel.ts"

/** A message as DingTalk sends it. The package declares only some of the fields. */
export type DingTalkMessage = Omit<RobotMessage, "msgtype"> & {
  msgtype: string
  isInAtList?: boolean
  conversationTitle?: string
  /** A voice message brings its transcript (`recognition`), and one with text and images its pieces. */
  content?: { recognition?: string; richText?: { text?: string; downloadCode?: string }[] }
}

export function incomingOf(message: DingTalkMessage): Incoming {
  const { msgtype, msgId, conversationId, senderId, senderNick } = message
  // People from outside the company have no staff id.
  const userId = message.senderStaffId || senderId
  const { recognition, richText = [] } = message.content ?? {}
  const words = richText.map(({ text }) => text ?? "").join("")
  const images = richText.flatMap(({ downloadCode }) => (downloadCode ? "image" : []))
  const text = {
    text: message.text?.content,
    audio: recognition,
    richText: withAttachmentNote(images, words.trim()),
  }[msgtype]
  const common = {
    id: msgId,
    sender: { id: userId, name: senderNick },
    text: text?.trim(),
    reply: { address: message.sessionWebhook, until: String(message.sessionWebhookExpiredTime) },
  }
  if (message.conversationType === "1") return { ...common, to: userId }
  const group = {
    id: conversationId,
    name: message.conversationTitle,
    isForBot: message.isInAtList !== false,
  }
  // Mentions the sender in the reply, since others in the group write in between.
  const reply = { ...common.reply, ...(message.senderStaffId && { mention: message.senderStaffId }) }
  return { ...common, group, to: conversationId, reply }
}
