import type { Client, GuildMember, Message } from "discord.js"
import { objectOrEmpty } from "../../../config/read-fields.ts"
import { idsIn } from "../account-settings.ts"
import { type Incoming, withAttachmentNote } from "../channel.ts"
import { admits, limitsOfChannel, limitsOfServer, serversIn } from "./discord-servers.ts"

type Settings = Readonly<Record<string, unknown>>

/** Returns undefined if the bot has to ignore the message. */
export async function incomingOf(message: Message, settings: Settings): Promise<Incoming | undefined> {
  const { author, channel, content, guild, mentions, reference } = message
  if (author.bot || message.webhookId || message.system) return undefined
  const bot = message.client.user
  const words = content.replace(new RegExp(`<@!?${bot.id}>`, "g"), "").trim()
  const files = [...message.attachments.values()].map(({ contentType }) => contentType)
  const common = {
    id: message.id,
    sender: { id: author.id, name: author.displayName },
    text: withAttachmentNote(files, words),
    // Discord has sent the earlier message along with this one.
    about: (reference?.messageId && channel.messages.cache.get(reference.messageId)?.content) || undefined,
  }
  if (!guild) {
    if (!(await mayWriteDirectly(message, settings))) return undefined
    return { ...common, to: `user:${author.id}` }
  }
  const parentId = channel.isThread() ? channel.parentId : undefined
  const limits = limitsOfChannel(settings, guild.id, [channel.id, parentId ?? []].flat())
  if (!limits || !admits(limits, author.id, rolesOf(message.member))) return undefined
  const isForBot = !limits.requireMention || mentions.users.has(bot.id) || mentions.repliedUser?.id === bot.id
  const name = "name" in channel ? `${guild.name} #${channel.name}` : guild.name
  return { ...common, group: { id: channel.id, name, isForBot }, to: `channel:${channel.id}` }
}

/**
 * Whether to consider a direct message. Unless `dmPolicy` is set or `allowFrom` lists the sender, they have to be a
 * member whom a configured server admits.
 */
async function mayWriteDirectly({ author, client }: Message, settings: Settings): Promise<boolean> {
  if (objectOrEmpty(settings.dm).enabled === false) return false
  if (settings.dmPolicy !== undefined || idsIn(settings.allowFrom).includes(author.id)) return true
  for (const id of serversIn(settings)) {
    const limits = limitsOfServer(settings, id)
    const member = limits && (await findMember(client, id, author.id))
    if (member && admits(limits, author.id, rolesOf(member))) return true
  }
  return false
}

const findMember = (client: Client, serverId: string, userId: string) =>
  client.guilds.cache
    .get(serverId)
    ?.members.fetch(userId)
    .catch(() => undefined)

const rolesOf = (member: GuildMember | null) => [...(member?.roles.cache.keys() ?? [])]
