import { type WebSocket, WebSocketServer } from "ws"
import { startHttpService } from "./http-service.ts"
import type { BotMessage, Messenger } from "./messenger.ts"

const bot = { open_id: "ou_bot", app_name: "Helper" }
const appSecret = "good"
/** What the application requests to suggest recipients, by a part of the path. */
const lists: Record<string, object> = {
  "/applications/cli_": { app: { owner: { owner_type: 2, owner_id: "ou_1" } } },
  "contact/v3/users": { items: [{ open_id: "ou_42", name: "Ann" }] },
  "im/v1/chats": { items: [{ chat_id: "oc_7", name: "Family" }] },
}
const scopes = "im:message:send, im:message, im:message:send_as_bot"
const withoutRight = {
  status: 400,
  code: 99991672,
  msg: `Access denied. One of the following scopes is required: [${scopes}].应用尚未开通所需的应用身份权限：[${scopes}]`,
}
const withdrawn = { status: 400, code: 230011, msg: "The message was withdrawn." }
const ClientConfig = { PingInterval: 120, ReconnectCount: -1, ReconnectInterval: 120, ReconnectNonce: 30 }

/** Starts a fake Feishu, with Lark below `/lark`. Each of the two knows only its own apps. */
export async function startFeishu({ isLarks = false } = {}): Promise<Messenger> {
  const account = { appId: isLarks ? "cli_fedcba9876543210" : "cli_0123456789abcdef", appSecret }
  const botMessages: BotMessage[] = []
  /** The chat of each incoming message, by message id. */
  const chatOf = new Map<string, string>()
  let socket: WebSocket | undefined
  let count = 0
  let mayWrite = true

  const service = await startHttpService(({ path, body, headers }) => {
    const { pathname, searchParams } = new URL(path, service.url)
    const isStranger = pathname.startsWith("/lark/") !== isLarks
    if (pathname.endsWith("/tenant_access_token/internal")) {
      if (isStranger) return { code: 10003, msg: "invalid param" }
      return body.app_secret === appSecret
        ? { code: 0, tenant_access_token: "token", expire: 7200 }
        : { code: 10014, msg: "app secret invalid" }
    }
    if (pathname.endsWith("/callback/ws/endpoint")) {
      const URL = `${service.url.replace("http", "ws")}/?device_id=1&service_id=1`
      return { code: 0, data: { URL, ClientConfig } }
    }
    if (isStranger || headers.authorization !== "Bearer token")
      return { status: 400, code: 99991663, msg: "Invalid access token" }
    if (pathname.endsWith("/open-apis/bot/v3/info")) return { code: 0, bot }
    const list = Object.keys(lists).find(part => pathname.includes(part))
    if (list) return { code: 0, data: lists[list] }
    if (!mayWrite) return withoutRight
    const repliesTo = /\/messages\/([^/]+)\/reply$/.exec(pathname)?.[1]
    const place = repliesTo && chatOf.get(repliesTo)
    if (repliesTo && !place) return withdrawn
    const kind = searchParams.get("receive_id_type") === "chat_id" ? "chat" : "user"
    botMessages.push({
      to: place ?? `${kind}:${body.receive_id}`,
      text: JSON.parse(body.content).text,
      repliesTo,
    })
    return { code: 0, data: { message_id: `om_${botMessages.length}` } }
  })
  const sockets = new WebSocketServer({ server: service.server })
  sockets.on("connection", connected => (socket = connected))

  return {
    env: { BRANTLIX_FEISHU_URL: service.url, BRANTLIX_LARK_URL: `${service.url}/lark` },
    account,
    sendToBot(user, text, place) {
      const mention = { key: "@_user_1", id: { open_id: bot.open_id }, name: bot.app_name }
      const message = {
        message_id: `om_in_${++count}`,
        chat_id: place?.group ?? `oc_${user}`,
        chat_type: place ? "group" : "p2p",
        message_type: "text",
        content: JSON.stringify({ text: place?.mentions ? `@_user_1 ${text}` : text }),
        mentions: place?.mentions ? [mention] : [],
        create_time: String(Date.now()),
      }
      chatOf.set(message.message_id, place ? `chat:${place.group}` : `user:${user}`)
      const event = { sender: { sender_id: { open_id: user }, sender_type: "user" }, message }
      const header = { event_id: String(count), event_type: "im.message.receive_v1" }
      socket?.send(frameOf(message.message_id, { schema: "2.0", header, event }))
    },
    rejectMessages(isOn = true) {
      mayWrite = !isOn
    },
    sentByBot: () => botMessages,
    breakDown: service.breakDown,
    close: service.close,
  }
}

/** Encodes an event as a protocol buffer: four numbers, then headers and content. */
function frameOf(id: string, content: object): Buffer {
  const headers = Object.entries({ type: "event", message_id: id, sum: "1", seq: "0", trace_id: id })
  return Buffer.concat([
    Buffer.from([0x08, 0, 0x10, 0, 0x18, 1, 0x20, 1]),
    ...headers.map(([key, value]) => field(5, Buffer.concat([field(1, key), field(2, value)]))),
    field(8, JSON.stringify(content)),
  ])
}

function field(number: number, value: string | Buffer): Buffer {
  const content = Buffer.from(value as string)
  const { length } = content
  // The length as a varint of two bytes: seven bits in each, the lowest first.
  return Buffer.concat([Buffer.from([(number << 3) | 2, (length & 127) | 128, length >> 7]), content])
}
