import { type WebSocket, WebSocketServer } from "ws"
import { startHttpService } from "./http-service.ts"
import type { BotMessage, Messenger } from "./messenger.ts"

const account = { botId: "bot", secret: "good" }

export async function startWecom(): Promise<Messenger> {
  const botMessages: BotMessage[] = []
  let bot: WebSocket | undefined
  let count = 0
  const service = await startHttpService(() => ({ status: 404 }))
  const sockets = new WebSocketServer({ server: service.server })
  sockets.on("connection", socket => {
    socket.on("message", data => {
      const { cmd, headers, body } = JSON.parse(String(data))
      const isRefused = cmd === "aibot_subscribe" && body.secret !== account.secret
      if (cmd === "aibot_subscribe" && !isRefused) bot = socket
      if (cmd === "aibot_send_msg")
        botMessages.push({ to: `wecom:${body.chatid}`, text: body.markdown.content })
      socket.send(
        JSON.stringify({
          headers,
          errcode: isRefused ? 40001 : 0,
          errmsg: isRefused ? "invalid secret" : "ok",
        }),
      )
    })
  })

  return {
    env: { BRANTLIX_WECOM_URL: service.url.replace("http", "ws") },
    account,
    sendToBot(user, text, place) {
      if (place && !place.mentions) return
      const id = `message-${++count}`
      const body = {
        msgid: id,
        aibotid: account.botId,
        chattype: place ? "group" : "single",
        chatid: place?.group,
        from: { userid: user },
        msgtype: "text",
        text: { content: place ? `@Helper ${text}` : text },
      }
      bot?.send(JSON.stringify({ cmd: "aibot_msg_callback", headers: { req_id: id }, body }))
    },
    sentByBot: () => botMessages,
    breakDown: service.breakDown,
    close: service.close,
  }
}
