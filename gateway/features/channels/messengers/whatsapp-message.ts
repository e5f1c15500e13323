import { randomBytes } from "node:crypto"
import type { Contact, proto, WAMessage } from "baileys"
import { forwarded, type Incoming, withAttachmentNote } from "../channel.ts"

type Baileys = typeof import("baileys")

/**
 * Starts the message ids of gateways. Without it, two of them on the same number would reply to each other for ever.
 */
const gatewayIdPrefix = "3EB0A6E47B"

export const newMessageId = () => gatewayIdPrefix + randomBytes(6).toString("hex").toUpperCase()

/** Milliseconds. After an outage, messages of the last day still get a reply, as with other messengers. */
const maxAgeMs = 24 * 60 * 60_000

const unreadable = /^(image|video|ptv|audio|document|sticker|location|contact|contactsArray)Message$/

/**
 * Returns undefined if a message isn't for the agent. The gateway is another device of a person's own number, and sees
 * everything that they send and receive.
 */
export function incomingOf(message: WAMessage, me: Contact, baileys: Baileys): Incoming | undefined {
  const { areJidsSameUser, isJidGroup, isLidUser, isPnUser, jidDecode } = baileys
  const { key, pushName, messageTimestamp } = message
  const chat = key.remoteJid ?? ""
  const { kind, part, words } = read(message.message, baileys)
  if (!key.id || !kind || !(words || unreadable.test(kind))) return undefined
  if (Number(messageTimestamp) * 1000 < Date.now() - maxAgeMs) return undefined

  const isMe = (id?: string | null) => [me.id, me.lid].some(own => areJidsSameUser(own, id ?? undefined))
  const isGroup = isJidGroup(chat)
  if (!isGroup && !isPnUser(chat) && !isLidUser(chat)) return undefined
  // The agent gets nothing that the owner writes to others, only what they write to themselves.
  if (key.fromMe && (!isMe(chat) || key.id.startsWith(gatewayIdPrefix))) return undefined

  // The settings list people by phone number, but some chats identify them by another id.
  const ids = isGroup ? [key.participant, key.participantAlt] : [chat, key.remoteJidAlt]
  const sender = ids.find(id => isPnUser(id ?? undefined)) ?? ids[0]
  // WhatsApp doesn't mark texts as forwarded if they were the sender's own.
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
    text: withAttachmentNote(part.caption ? [kind] : [], isForwarded ? forwarded(said) : said),
    about: (quotedMessage && read(quotedMessage, baileys).words) || undefined,
  }
  if (!isGroup) return common
  return {
    ...common,
    group: { id: chat, isForBot: mentions.length > 0 || isMe(participant) },
    reply: { participant: key.participant ?? "", words: words ?? "" },
  }
}

/** Returns the message that a reply in a group quotes, since others write in between. Undefined for a direct chat. */
export const quotedMessage = ({ id, to, reply }: Incoming): WAMessage | undefined =>
  reply && {
    key: { id, remoteJid: to, participant: reply.participant },
    message: { conversation: reply.words },
  }

interface Part {
  /** The text that was sent with an image or a file. */
  caption?: string | null
  /** Whom the message mentions, and to whose message it replies. */
  contextInfo?: proto.IContextInfo | null
}

function read(message: proto.IMessage | null | undefined, baileys: Baileys) {
  const content = baileys.normalizeMessageContent(message) ?? undefined
  const kind = baileys.getContentType(content)
  const found = kind && content?.[kind]
  // A plain text (`conversation`) is a string, without these fields.
  const part = found && typeof found === "object" ? (found as Part) : {}
  return { kind, part, words: content?.conversation || content?.extendedTextMessage?.text || part.caption }
}
