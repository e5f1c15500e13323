import { type WebSocket, WebSocketServer } from "ws"
import { type ReceivedRequest, startHttpService } from "./http-service.ts"
import type { BotMessage, Messenger } from "./messenger.ts"

const account = { clientId: "ding-app", clientSecret: "good" }
const refused = { status: 401, code: "authFailed", message: "no" }

type DingTalk = Messenger & {
  /**
   * Announces the end of the connection. The service sends no more messages through it, and closes it after ten
   * seconds.
   */
  endSoon(): void
  /** Whether a message would reach the bot. */
  isHeard(): boolean
}

export async function startDingtalk(): Promise<DingTalk> {
  const botMessages: BotMessage[] = []
  let socket: WebSocket | undefined
  let count = 0

  const routes: Record<string, (body: ReceivedRequest["body"], query: URLSearchParams) => object> = {
    "/v1.0/gateway/connections/open": ({ clientSecret }) =>
      clientSecret === account.clientSecret
        ? { endpoint: `${service.url.replace("http", "ws")}/connect`, ticket: "ticket" }
        : refused,
    "/v1.0/oauth2/accessToken": ({ appSecret }) =>
      appSecret === account.clientSecret ? { accessToken: "token", expireIn: 7200 } : refused,
    "/v1.0/robot/groupMessages/send": ({ openConversationId, msgParam }) =>
      recordMessage(openConversationId, msgParam),
    "/v1.0/robot/oToMessages/batchSend": ({ userIds, msgParam }) => recordMessage(userIds[0], msgParam),
    // The URL for replies that each message brings (`sessionWebhook`).
    "/answer": ({ text, at }, query) =>
      recordMessage(query.get("to")!, JSON.stringify(text), query.get("message")!, at?.atUserIds),
  }
  /** Records a message of the bot as people see it: with the names of those whom it mentions. */
  function recordMessage(to: string, content: string, repliesTo?: string, mentioned: string[] = []) {
    const text = [...mentioned.map(id => `@${id}`), JSON.parse(content).content].join(" ")
    botMessages.push({ to, text, repliesTo })
    return { errcode: 0 }
  }
  const service = await startHttpService(({ path, body }) => {
    const { pathname, searchParams } = new URL(path, service.url)
    return { ...routes[pathname]?.(body, searchParams) }
  })
  const sockets = new WebSocketServer({ server: service.server })
  sockets.on("connection", connected => (socket = connected))

  return {
    env: { BRANTLIX_DINGTALK_URL: service.url },
    account,
    sendToBot(user, text, place) {
      const messageId = `message-${++count}`
      const data = {
        msgId: messageId,
        msgtype: "text",
        text: { content: ` ${text}` },
        conversationId: place?.group ?? `cid-${user}`,
        conversationType: place ? "2" : "1",
        senderId: `$:${user}`,
        senderStaffId: user,
        senderNick: `User ${user}`,
        isInAtList: Boolean(place?.mentions),
        sessionWebhook: `${service.url}/answer?to=${place?.group ?? user}&message=${messageId}`,
        sessionWebhookExpiredTime: Date.now() + 3_600_000,
      }
      const headers = { topic: "/v1.0/im/bot/messages/get", messageId }
      socket?.send(JSON.stringify({ type: "CALLBACK", headers, data: JSON.stringify(data) }))
    },
    endSoon() {
      const ending = socket
      socket = undefined
      const headers = { topic: "disconnect", messageId: `message-${++count}` }
      const data = JSON.stringify({ reason: "persistent connection is timeout" })
      ending?.send(JSON.stringify({ specVersion: "1.0", type: "SYSTEM", headers, data }))
      setTimeout(() => ending?.close(), 10_000).unref()
    },
    isHeard: () => socket !== undefined,
    sentByBot: () => botMessages,
    breakDown: service.breakDown,
    close: service.close,
  }
}
