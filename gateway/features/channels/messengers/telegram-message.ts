import type { Message, UserFromGetMe } from "grammy/types"
import { forwarded, type Incoming, withAttachmentNote } from "../channel.ts"

/**
 * The fields of messages that people send without text. All others without text are notices of the service, such as
 * "somebody joined".
 */
const contentFields = [
  "photo",
  "document",
  "audio",
  "voice",
  "video",
  "video_note",
  "animation",
  "sticker",
  "location",
  "contact",
  "poll",
]

/** Returns undefined for messages of bots, and for the service's own notices. */
export function incomingOf(message: Message, bot: UserFromGetMe): Incoming | undefined {
  const { chat, from, text, caption, forward_origin: origin, via_bot } = message
  if (!from || from.is_bot || (text === undefined && !contentFields.some(file => file in message)))
    return undefined
  const mention = new RegExp(`@${bot.username}\\b`, "gi")
  const words = text ?? caption ?? ""
  const isForBot = mention.test(words) || message.reply_to_message?.from?.id === bot.id
  const said = words.replace(mention, "").trim()
  // The text is another bot's if the sender has inserted it with that bot (`via_bot`), and mostly somebody else's if it
  // was forwarded.
  const isOwn = !via_bot && (!origin || (origin.type === "user" && origin.sender_user.id === from.id))
  const { quote, reply_to_message: earlier, is_topic_message, message_thread_id } = message
  return {
    // Each bot counts its messages from one, and an account can get another bot.
    id: `${bot.id}:${chat.id}:${message.message_id}`,
    sender: {
      id: String(from.id),
      name: [from.first_name, from.last_name].filter(Boolean).join(" "),
      language: from.language_code?.split("-")[0],
    },
    ...(chat.type !== "private" && { group: { id: String(chat.id), name: chat.title, isForBot } }),
    to: String(chat.id),
    text: withAttachmentNote(
      caption ? ["photo" in message ? "image" : "file"] : [],
      isOwn ? said : forwarded(said),
    ),
    about: quote?.text ?? earlier?.text ?? earlier?.caption,
    reply: {
      ...(is_topic_message && { thread: String(message_thread_id) }),
      // In a group, the reply refers to the message, since others write in between.
      ...(chat.type !== "private" && { message: String(message.message_id) }),
    },
  }
}
