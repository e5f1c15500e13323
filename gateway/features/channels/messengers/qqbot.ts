import { randomInt } from "node:crypto"
import type { DataPacket } from "qq-official-bot"
import { defineChannel } from "../channel.ts"
import { closeClient, openClient } from "./qqbot-client.ts"
import { incomingOf } from "./qqbot-message.ts"
import { rememberSender } from "./qqbot-users.ts"

const minute = 60_000
/** Most bots may not send addresses, and a file's name can look like one: its dots then have to go. */
const refusesLinks = /failed with code.*\burl\b/is

export const qqbot = defineChannel({
  id: "qqbot",
  name: "QQ",
  credentials: { appId: undefined, clientSecret: undefined },
  hears: "everybody",
  longestText: 2000,

  async connect({ id, login }, link) {
    const bot = await openClient(login, link)
    bot.receiver.on("packet", ({ t: type, d: message }: DataPacket) => {
      const incoming = incomingOf(type, message)
      if (!incoming) return
      link.receive(incoming)
      rememberSender(id, incoming)
    })

    return {
      async send(to, text, answered) {
        const [, kind, openId] = to.split(":")
        const isGroup = kind === "group"
        // An answer that comes later is an unasked message, and QQ takes only a few of those.
        const isInTime = Date.now() - Number(answered?.reply?.at) < (isGroup ? 5 : 60) * minute
        const write = (content: string) =>
          bot.request.post(`/v2/${isGroup ? "groups" : "users"}/${openId}/messages`, {
            msg_type: 0,
            content,
            // With the same number a second answer to a message would count as the first one sent again.
            ...(isInTime && { msg_id: answered?.id, msg_seq: randomInt(1, 1_000_000) }),
          })
        await write(text).catch(error => {
          if (!refusesLinks.test(error.message)) throw error
          return write(text.replace(/(?<=\w)\.(?=[a-z])/gi, "。"))
        })
      },
      check: () => bot.getSelfInfo().then(() => undefined),
      close: () => closeClient(bot),
    }
  },
})
