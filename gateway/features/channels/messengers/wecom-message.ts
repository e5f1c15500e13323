import type { BaseMessage, MixedMessage } from "@wecom/aibot-node-sdk"
import { editJsonFile } from "../../../config/edit-file.ts"
import { log } from "../../../config/log.ts"
import { homePath } from "../../../config/paths.ts"
import { type Incoming, wordsBeside } from "../channel.ts"

/** In a group the service passes on only what mentions the bot, with the mention in front. */
export function incomingOf(message: BaseMessage): Incoming {
  const { msgid, msgtype, chattype, chatid, from } = message
  const items = (message as Partial<MixedMessage>).mixed?.msg_item ?? []
  const pictures = items.flatMap(({ msgtype }) => (msgtype === "image" ? msgtype : []))
  // A voice message comes with its words, and one of words and pictures in pieces.
  const written: string | undefined = {
    text: message.text?.content,
    voice: message.voice?.content,
    mixed: items.flatMap(({ text }) => text?.content.trim() || []).join("\n"),
  }[msgtype]
  const said = written?.trim() ?? ""
  const common = { id: msgid, sender: { id: from.userid }, about: message.quote?.text?.content }
  if (chattype !== "group" || !chatid)
    return { ...common, to: `wecom:${from.userid}`, text: wordsBeside(pictures, said) }
  return {
    ...common,
    group: { id: chatid, isForBot: true },
    to: `wecom:${chatid}`,
    text: wordsBeside(pictures, said.replace(/^@\S+\s*/, "")),
  }
}

/** The application offers these chats as recipients of reports. */
export function rememberChat(accountId: string, to: string, requestId: string) {
  const chatId = to.replace(/^wecom:/, "")
  try {
    editJsonFile(homePath("wecom", `reqid-map-${accountId}.json`), chats =>
      Object.hasOwn(chats, chatId) ? undefined : { ...chats, [chatId]: requestId },
    )
  } catch (error) {
    log.error(`A chat of WeCom was not noted: ${(error as Error).message}`)
  }
}
