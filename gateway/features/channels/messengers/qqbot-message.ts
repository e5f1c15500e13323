import { type Incoming, withAttachmentNote } from "../channel.ts"

type Message = {
  id: string
  content?: string
  author: { user_openid?: string; member_openid?: string; username?: string; bot?: boolean }
  group_openid?: string
  attachments?: { content_type?: string }[]
  timestamp: string
}

const messageEvents = ["C2C_MESSAGE_CREATE", "GROUP_AT_MESSAGE_CREATE"]

/**
 * Returns undefined for all events but messages to the bot. Messages that mention it in a group have a type of their
 * own.
 */
export function incomingOf(type: string, message: unknown): Incoming | undefined {
  if (!messageEvents.includes(type)) return undefined
  const { id, content, author, group_openid: groupId, attachments = [], timestamp } = message as Message
  const senderId = groupId ? author.member_openid : author.user_openid
  if (!senderId || author.bot) return undefined
  const files = attachments.map(({ content_type }) => content_type)
  return {
    id,
    sender: { id: senderId, name: author.username },
    ...(groupId && { group: { id: groupId, isForBot: true } }),
    to: groupId ? `qqbot:group:${groupId}` : `qqbot:c2c:${senderId}`,
    text: withAttachmentNote(files, content?.trim() ?? ""),
    reply: { at: String(Date.parse(timestamp) || Date.now()) },
  }
}
