import { randomBytes } from "node:crypto"
import type { Contact, proto, WAMessage } from "baileys"
import { forwarded, type Incoming, wordsBeside } from "../channel.ts"

type Baileys = typeof import("baileys")

/** Marks what gateways write: two on the same number would else answer each other for ever. */
const mark = "3EB0A6E47B"

export const newMessageId = () => mark + randomBytes(6).toString("hex").toUpperCase()

/** Those of the last day are answered after a pause, as other messengers have it. */
const oldest = 24 * 60 * 60_000

const unreadable = /^(image|video|ptv|audio|document|sticker|location|contact|contactsArray)Message$/

/** The gateway is one more device of a person's own number, and sees everything that is written to and by them. */
export function incomingOf(message: WAMessage, me: Contact, baileys: Baileys): Incoming | undefined {
  const { areJidsSameUser, isJidGroup, isLidUser, isPnUser, jidDecode } = baileys
  const { key, pushName, messageTimestamp } = message
  const chat = key.remoteJid ?? ""
  const { kind, part, words } = read(message.message, baileys)
  if (!key.id || !kind || !(words || unreadable.test(kind))) return undefined
  if (Number(messageTimestamp) * 1000 < Date.now() - oldest) return undefined

  const isMe = (id?: string | null) => [me.id, me.lid].some(own => areJidsSameUser(own, id ?? undefined))
  const isGroup = isJidGroup(chat)
  if (!isGroup && !isPnUser(chat) && !isLidUser(chat)) return undefined
  // What they write to others is not for the agent; what they write to themselves is.
  if (key.fromMe && (!isMe(chat) || key.id.startsWith(mark))) return undefined

  // People are listed by their phone number; some chats know them by another id.
  const ids = isGroup ? [key.participant, key.participantAlt] : [chat, key.remoteJidAlt]
  const sender = ids.find(id => isPnUser(id ?? undefined)) ?? ids[0]
  // Whoever forwards their own words sends them as new ones.
  const { mentionedJid, participant, isForwarded, quotedMessage } = part.contextInfo ?? {}
  const mentions = mentionedJid?.filter(isMe) ?? []
  const said = mentions
    .reduce((left, id) => left.replaceAll(`@${jidDecode(id)?.user}`, ""), words ?? "")
    .trim()
  const common = {
    id: key.id,
    sender: {
      id: jidDecode(sender ?? "")?.user ?? "",
      name: pushName ?? undefined,
      isOwner: key.fromMe === true,
    },
    to: chat,
    text: wordsBeside(part.caption ? [kind] : [], isForwarded ? forwarded(said) : said),
    about: (quotedMessage && read(quotedMessage, baileys).words) || undefined,
  }
  if (!isGroup) return common
  return {
    ...common,
    group: { id: chat, isForBot: mentions.length > 0 || isMe(participant) },
    reply: { participant: key.participant ?? "", words: words ?? "" },
  }
}

/** The message that an answer in a group points at: others write in between. */
export const quotedIn = ({ id, to, reply }: Incoming): WAMessage | undefined =>
  reply && {
    key: { id, remoteJid: to, participant: reply.participant },
    message: { conversation: reply.words },
  }

interface Part {
  /** The words beside a picture or a file. */
  caption?: string | null
  /** Whom the message mentions, and whose it answers. */
  contextInfo?: proto.IContextInfo | null
}

function read(message: proto.IMessage | null | undefined, baileys: Baileys) {
  const content = baileys.normalizeMessageContent(message) ?? undefined
  const kind = baileys.getContentType(content)
  const found = kind && content?.[kind]
  // A plain text has none.
  const part = found && typeof found === "object" ? (found as Part) : {}
  return { kind, part, words: content?.conversation || content?.extendedTextMessage?.text || part.caption }
}
