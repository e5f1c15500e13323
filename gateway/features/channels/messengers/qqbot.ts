import { randomInt } from "node:crypto"
import type { DataPacket } from "qq-official-bot"
import { defineChannel, type Incoming } from "../channel.ts"
import { closeClient, openClient } from "./qqbot-client.ts"
import { incomingOf } from "./qqbot-message.ts"
import { rememberSender } from "./qqbot-users.ts"

const minute = 60_000
/** QQ's limit of replies to one message. */
const maxReplies = 4
/** QQ's error for a duplicate (去重): the first message had arrived, but its response was lost. */
const duplicateError = /failed with code.*(40054005|去重)/s
/** QQ's error for a URL, which most bots may not send. A file name can look like one, so the dots are replaced then. */
const linkError = /failed with code.*\burl\b/is

/** The number of replies to each message. */
const replyCounts = new WeakMap<Incoming, number>()
/**
 * The first number for replies (`msg_seq`). If an earlier process had used the same one, QQ would drop the reply as a
 * duplicate.
 */
const firstSequence = randomInt(1, 1_000_000)

export const qqbot = defineChannel({
  id: "qqbot",
  name: "QQ",
  credentials: { appId: undefined, clientSecret: undefined },
  defaultAccess: "everybody",
  maxMessageLength: 2000,

  async connect({ id, login }, link) {
    const bot = await openClient(login, link)
    bot.receiver.on("packet", ({ t: type, d: message }: DataPacket) => {
      const incoming = incomingOf(type, message)
      if (!incoming) return
      link.receive(incoming)
      rememberSender(id, incoming)
    })

    return {
      async send(to, text, repliedTo) {
        const [, kind, openId] = to.split(":")
        const isGroup = kind === "group"
        // Later, QQ only accepts the text as a message of its own, and only a few of these.
        const isInTime = Date.now() - Number(repliedTo?.reply?.at) < (isGroup ? 5 : 60) * minute
        const before = (repliedTo && replyCounts.get(repliedTo)) ?? 0
        const isReply = isInTime && before < maxReplies
        const write = async (content: string, msg_seq: number) => {
          const message = { msg_type: 0, content, ...(isReply && { msg_id: repliedTo?.id, msg_seq }) }
          const path = `/v2/${isGroup ? "groups" : "users"}/${openId}/messages`
          await bot.request.post(path, message).catch(error => {
            if (!duplicateError.test(error.message)) throw error
          })
        }
        // A retry has the same number, so that QQ drops duplicates. The text without URLs needs another one.
        const number = firstSequence + before * 2
        await write(text, number).catch(error => {
          if (!linkError.test(error.message)) throw error
          return write(text.replace(/(?<=\w)\.(?=[a-z])/gi, "。"), number + 1)
        })
        if (repliedTo) replyCounts.set(repliedTo, before + 1)
      },
      check: () => bot.getSelfInfo().then(() => undefined),
      close: () => closeClient(bot),
    }
  },
})
