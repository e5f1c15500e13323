import { defineChannel } from "../channel.ts"
import { proxyAgentFor } from "./choose-proxy-agent.ts"
import { incomingOf } from "./feishu-message.ts"
import { Refused, responseOf } from "./feishu-response.ts"
import { serviceOf } from "./feishu-service.ts"
import { pendingConnection } from "./pending-connection.ts"

export const feishu = defineChannel({
  id: "feishu",
  name: "Feishu",
  credentials: { appId: "FEISHU_APP_ID", appSecret: "FEISHU_APP_SECRET" },
  defaultAccess: "everybody",
  maxMessageLength: 10_000,

  async connect({ login, settings }, link) {
    const lark = await import("@larksuiteoapi/node-sdk")
    const app = { ...login, domain: await serviceOf(login, settings.domain) }
    // With the cache that all clients share, an old token would hide a wrong secret.
    const api = new lark.Client({ ...app, cache: new lark.DefaultCache() })
    const askForBot = () => responseOf(api.request<Bot>({ method: "GET", url: "/open-apis/bot/v3/info" }))
    const { bot } = await askForBot()
    const botIdentity = { openId: bot.open_id, name: bot.app_name }

    const eventDispatcher = new lark.EventDispatcher({}).register({
      // The package acknowledges the event when this function has returned.
      async "im.message.receive_v1"(event) {
        if (event.sender.sender_type !== "user") return
        const message = await lark.normalize(event as Parameters<typeof lark.normalize>[0], { botIdentity })
        link.receive(incomingOf(message))
      },
    })
    const { ready, end, done } = pendingConnection(link, "Feishu")
    const socket = new lark.WSClient({
      ...app,
      agent: proxyAgentFor(app.domain),
      handshakeTimeoutMs: 15_000,
      wsConfig: { pingTimeout: 20 },
      onReady: ready,
      onError: end,
      // The package would take minutes to reconnect. `AccountConnection` replaces the client instead.
      onReconnecting: () => end(new Error("Feishu ended the connection")),
    })
    await socket.start({ eventDispatcher })
    await done(() => socket.close({ force: true }))

    /**
     * Replies to a message in a group, where others write in between. Resolves with false if the message is gone, or
     * can't be replied to.
     */
    const reply = (message_id: string, content: string) =>
      responseOf(api.im.message.reply({ path: { message_id }, data: { msg_type: "text", content } })).then(
        () => true,
        error => {
          if (error instanceof Refused) return false
          throw error
        },
      )

    return {
      async send(to, text, repliedTo) {
        const [kind, receive_id = ""] = to.split(":")
        const content = JSON.stringify({ text: withoutMentions(text) })
        if (repliedTo?.group && (await reply(repliedTo.id, content))) return
        await responseOf(
          api.im.message.create({
            params: { receive_id_type: kind === "chat" ? "chat_id" : "open_id" },
            data: { receive_id, msg_type: "text", content },
          }),
        )
      },
      check: () => askForBot().then(() => undefined),
      close: () => socket.close({ force: true }),
    }
  },
})

type Bot = { code?: number; bot: { open_id: string; app_name: string } }

/** Breaks mentions (`<at …>`): a guest could make the bot notify everybody in a group. */
const withoutMentions = (text: string) => text.replace(/<(?=at\b)/gi, "<\u200B")
