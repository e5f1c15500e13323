import { type WebSocket, WebSocketServer } from "ws"
import { startHttpService } from "./http-service.ts"
import type { BotMessage, Messenger } from "./messenger.ts"

const account = { appId: "102", clientSecret: "good" }

/** The limit of replies to one message. */
const maxReplies = { users: 4, groups: 5 }

type Qqbot = Messenger & {
  /** Accepts the next message, but breaks the connection before its response. */
  loseReceipt(): void
}

export async function startQqbot(): Promise<Qqbot> {
  const botMessages: BotMessage[] = []
  const replyNumbers = new Map<string, Set<number>>()
  let losesReceipt = false
  let socket: WebSocket | undefined
  let count = 0

  const service = await startHttpService(({ path, body, headers }) => {
    if (path === "/app/getAppAccessToken")
      return body.clientSecret === account.clientSecret
        ? { access_token: "token", expires_in: "7200" }
        : { code: 100016, message: "invalid appid or secret" }
    if (headers.authorization !== "QQBot token") return { status: 401, code: 11244, message: "token error" }
    if (path === "/gateway/bot") return { url: service.url.replace("http", "ws"), shards: 1 }
    if (path === "/users/@me") return { id: "1", username: "Helper" }
    const [, kind, openId] = /^\/v2\/(users|groups)\/(.+)\/messages$/.exec(path) ?? []
    if (!kind) return { status: 404, code: 404, message: "not found" }
    if (/\w\.[a-z]/.test(body.content)) return { status: 400, code: 40034028, message: "no url allowed" }
    if (body.msg_id) {
      const numbers = replyNumbers.get(body.msg_id) ?? new Set()
      replyNumbers.set(body.msg_id, numbers)
      const { msg_seq = 1 } = body
      if (numbers.has(msg_seq))
        return { status: 400, code: 40054005, message: "消息被去重，请检查请求msgseq" }
      if (numbers.size >= maxReplies[kind as "users" | "groups"])
        return { status: 400, code: 22009, message: "msg limit exceed" }
      numbers.add(msg_seq)
    }
    botMessages.push({
      to: `qqbot:${kind === "users" ? "c2c" : "group"}:${openId}`,
      text: body.content,
      repliesTo: body.msg_id,
    })
    if (losesReceipt) {
      losesReceipt = false
      throw new Error("Gone")
    }
    return { id: String(botMessages.length), timestamp: Date.now() }
  })
  const sockets = new WebSocketServer({ server: service.server })
  const tell = (t: string, d: object) =>
    socket?.send(JSON.stringify({ op: 0, t, d, s: ++count, id: String(count) }))
  sockets.on("connection", connected => {
    socket = connected
    socket.send(JSON.stringify({ op: 10, d: { heartbeat_interval: 40_000 } }))
    socket.on("message", data => {
      const { op } = JSON.parse(String(data))
      if (op === 1) connected.send(JSON.stringify({ op: 11 }))
      if (op === 2) tell("READY", { session_id: "s", user: { id: "1", username: "Helper" } })
    })
  })

  return {
    env: { BRANTLIX_QQBOT_URL: service.url },
    account,
    sendToBot(user, text, place) {
      const common = { id: `message-${++count}`, content: ` ${text}`, timestamp: new Date().toISOString() }
      if (!place)
        return void tell("C2C_MESSAGE_CREATE", { ...common, author: { id: user, user_openid: user } })
      tell(place.mentions ? "GROUP_AT_MESSAGE_CREATE" : "GROUP_MESSAGE_CREATE", {
        ...common,
        author: { id: user, member_openid: user },
        group_id: place.group,
        group_openid: place.group,
      })
    },
    loseReceipt() {
      losesReceipt = true
    },
    sentByBot: () => botMessages,
    breakDown: service.breakDown,
    close: service.close,
  }
}
