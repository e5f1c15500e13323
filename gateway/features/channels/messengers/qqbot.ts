import { randomInt } from "node:crypto"
import type { DataPacket } from "qq-official-bot"
import { defineChannel, type Incoming } from "../channel.ts"
import { closeClient, openClient } from "./qqbot-client.ts"
import { incomingOf } from "./qqbot-message.ts"
import { rememberSender } from "./qqbot-users.ts"

const minute = 60_000
/** More answers to one message QQ doesn't take. */
const mostAnswers = 4
/** "A repeated message was dropped": the first one had arrived, though nobody heard so. */
const hasArrived = /failed with code.*(40054005|去重)/s
/** Most bots may not send addresses, and a file's name can look like one: its dots then have to go. */
const refusesLinks = /failed with code.*\burl\b/is

/** How many pieces of its answer each message has got. */
const pieces = new WeakMap<Incoming, number>()
/** With the number of an earlier process's answer, another one would be taken for that one sent again. */
const firstNumber = randomInt(1, 1_000_000)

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
        const before = (answered && pieces.get(answered)) ?? 0
        const isAnswer = isInTime && before < mostAnswers
        const write = async (content: string, msg_seq: number) => {
          const message = { msg_type: 0, content, ...(isAnswer && { msg_id: answered?.id, msg_seq }) }
          const path = `/v2/${isGroup ? "groups" : "users"}/${openId}/messages`
          await bot.request.post(path, message).catch(error => {
            if (!hasArrived.test(error.message)) throw error
          })
        }
        // A piece that is sent again keeps its number and can't come twice. Another text needs another one.
        const number = firstNumber + before * 2
        await write(text, number).catch(error => {
          if (!refusesLinks.test(error.message)) throw error
          return write(text.replace(/(?<=\w)\.(?=[a-z])/gi, "。"), number + 1)
        })
        if (answered) pieces.set(answered, before + 1)
      },
      check: () => bot.getSelfInfo().then(() => undefined),
      close: () => closeClient(bot),
    }
  },
})
