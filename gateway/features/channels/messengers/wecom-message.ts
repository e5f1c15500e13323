import type { BaseMessage, QuoteContent } from "@wecom/aibot-node-sdk"
import { editJsonFile } from "../../../core/files/edit-json-file.ts"
import { log } from "../../../core/log.ts"
import { gatewayPath } from "../../../core/paths.ts"
import { type Incoming, withAttachmentNote } from "../channel.ts"

/** The content of a message, or of one that it quotes. */
type Content = Omit<QuoteContent, "msgtype"> & { msgtype: string }

/** In a group, WeCom passes on only messages that mention the bot, with the mention in front. */
export function incomingOf(message: BaseMessage): Incoming {
  const { msgid, chattype, chatid, from, quote } = message
  const images = itemsOf(message).flatMap(({ msgtype }) => (msgtype === "image" ? msgtype : []))
  const said = wordsOf(message)
  const common = { id: msgid, sender: { id: from.userid }, about: quote && wordsOf(quote) }
  if (chattype !== "group" || !chatid)
    return { ...common, to: `wecom:${from.userid}`, text: withAttachmentNote(images, said) }
  return {
    ...common,
    group: { id: chatid, isForBot: true },
    to: `wecom:${chatid}`,
    text: withAttachmentNote(images, said.replace(/^@\S+\s*/, "")),
  }
}

const itemsOf = ({ mixed }: Content) => mixed?.msg_item ?? []

/** Returns the text of a message. A voice message has a transcript, and one with text and images has pieces. */
function wordsOf(message: Content): string {
  const written: Record<string, string | undefined> = {
    text: message.text?.content,
    voice: message.voice?.content,
    mixed: itemsOf(message)
      .flatMap(({ text }) => text?.content.trim() || [])
      .join("\n"),
  }
  return written[message.msgtype]?.trim() ?? ""
}

/** Records a chat. The application suggests these chats as recipients of reports. */
export function rememberChat(accountId: string, to: string, requestId: string) {
  const chatId = to.replace(/^wecom:/, "")
  try {
    editJsonFile(gatewayPath("wecom", `reqid-map-${accountId}.json`), chats =>
      Object.hasOwn(chats, chatId) ? undefined : { ...chats, [chatId]: requestId },
    )
  } catch (error) {
    log.error(`A chat of WeCom could not be recorded: ${(error as Error).message}`)
  }
}
