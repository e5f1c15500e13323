import { WebSocketServer } from "ws"
import { startHttpService } from "./http-service.ts"
import type { BotMessage, Messenger } from "./messenger.ts"

const bot = { id: "1", username: "helper", discriminator: "0", bot: true, avatar: null }
const token = "good-token"
const server = "100"
const channels = ["200"].map(id => ({ id, type: 0, name: "general", guild_id: server }))
/** The error for a reply to a message that is gone, unless the bot has set `fail_if_not_exists` to false. */
const unknownMessage = {
  status: 400,
  message: "Invalid Form Body",
  code: 50035,
  errors: {
    message_reference: { _errors: [{ code: "REPLIES_UNKNOWN_MESSAGE", message: "Unknown message" }] },
  },
}
const notFound = { status: 404, message: "404: Not Found", code: 0 }
const userOf = (id: string) => ({ id, username: `user${id}`, discriminator: "0", avatar: null })
const memberOf = (id: string) => ({ user: userOf(id), roles: [], joined_at: "2020-01-01T00:00:00Z" })

type Asked = {
  content?: string
  recipient_id?: string
  message_reference?: { message_id: string; fail_if_not_exists?: boolean }
}

type Discord = Messenger & {
  /** Sends a user's reply to an earlier message of the bot, which the service includes. */
  replyToBot(user: string, earlier: string, text: string): void
}

/** Starts a fake Discord with one server and one channel. Everybody is a member of the server. */
export async function startDiscord(): Promise<Discord> {
  const botMessages: BotMessage[] = []
  let send = (_type: string, _data: object) => {}
  const said: string[] = []

  const routes: [RegExp, (id: string, body: Asked) => object][] = [
    [
      /\/gateway\/bot$/,
      () => ({
        url: service.url.replace("http", "ws"),
        shards: 1,
        session_start_limit: { total: 1000, remaining: 1000, reset_after: 0, max_concurrency: 1 },
      }),
    ],
    [
      /\/users\/@me\/channels$/,
      (_, { recipient_id }) => ({ id: `9${recipient_id}`, type: 1, recipients: [] }),
    ],
    [/\/users\/(@me|\d+)$/, id => (id === "@me" || id === bot.id ? bot : userOf(id))],
    [/\/members\/(\d+)$/, memberOf],
    [/\/guilds\/([^/]+)$/, id => (id === server ? { id, name: "Home" } : notFound)],
    [/\/channels\/([^/]+)$/, id => channels.find(channel => channel.id === id) ?? notFound],
    [
      /\/channels\/(\d+)\/messages$/,
      (id, { content = "", message_reference: reference }) => {
        const repliesTo = said.find(known => known === reference?.message_id)
        if (reference && !repliesTo && reference.fail_if_not_exists !== false) return unknownMessage
        botMessages.push({
          to: id.startsWith("9") ? `user:${id.slice(1)}` : `channel:${id}`,
          text: content,
          repliesTo,
        })
        return {
          id: `5${botMessages.length}`,
          channel_id: id,
          author: bot,
          content,
          timestamp: new Date().toISOString(),
        }
      },
    ],
  ]

  const service = await startHttpService(({ path, body, headers }) => {
    if (headers.authorization !== `Bot ${token}`)
      return { status: 401, message: "401: Unauthorized", code: 0 }
    for (const [pattern, respond] of routes) {
      const match = pattern.exec(path)
      if (match) return { ...respond(match[1] ?? "", body) }
    }
    return notFound
  })

  const sockets = new WebSocketServer({ server: service.server })
  sockets.on("connection", socket => {
    let sequence = 0
    send = (t, d) => socket.send(JSON.stringify({ op: 0, t, d, s: ++sequence }))
    socket.send(JSON.stringify({ op: 10, d: { heartbeat_interval: 40_000 } }))
    socket.on("message", data => {
      const { op } = JSON.parse(String(data))
      if (op === 1) socket.send(JSON.stringify({ op: 11 }))
      if (op === 6) send("RESUMED", {})
      if (op !== 2) return
      const application = { id: bot.id, flags: 0 }
      send("READY", {
        v: 10,
        user: bot,
        guilds: [{ id: server, unavailable: true }],
        session_id: "s",
        application,
      })
      send("GUILD_CREATE", { id: server, name: "Home", channels, members: [], roles: [], member_count: 3 })
    })
  })

  function tell(user: string, text: string, place?: Parameters<Messenger["sendToBot"]>[2], more?: object) {
    const id = String(1001 + said.length)
    said.push(id)
    send("MESSAGE_CREATE", {
      id,
      type: 0,
      channel_id: place?.group ?? `9${user}`,
      channel_type: place ? 0 : 1,
      ...(place && { guild_id: server, member: { roles: [] } }),
      author: userOf(user),
      content: place?.mentions ? `<@${bot.id}> ${text}` : text,
      mentions: place?.mentions ? [bot] : [],
      attachments: [],
      embeds: [],
      timestamp: new Date().toISOString(),
      ...more,
    })
  }

  return {
    env: { BRANTLIX_DISCORD_URL: service.url },
    account: { token, guilds: { [server]: {} } },
    sendToBot: tell,
    replyToBot(user, earlier, text) {
      const channel_id = `9${user}`
      const referenced_message = { id: "999", channel_id, author: bot, content: earlier }
      const message_reference = { type: 0, channel_id, message_id: "999" }
      tell(user, text, undefined, { type: 19, message_reference, referenced_message })
    },
    sentByBot: () => botMessages,
    breakDown: service.breakDown,
    close: service.close,
  }
}
