import type { RawData, WebSocket } from "ws"
import { defineChannel } from "../channel.ts"
import { proxyAgentFor } from "./choose-proxy-agent.ts"
import { accessTokenOf, requestDingTalk, sendDirectly } from "./dingtalk-api.ts"
import { incomingOf } from "./dingtalk-message.ts"

export const dingtalk = defineChannel({
  id: "dingtalk",
  name: "DingTalk",
  credentials: { clientId: undefined, clientSecret: undefined },
  defaultAccess: "everybody",
  maxMessageLength: 5000,

  async connect({ login }, link) {
    const { DWClient, TOPIC_ROBOT } = await import("dingtalk-stream")
    let isClosed = false
    let client = await open()

    async function open() {
      const opened = new DWClient({ ...login, keepAlive: true })
      opened.config.autoReconnect = false
      opened.registerCallbackListener(TOPIC_ROBOT, ({ headers, data }) => {
        const incoming = incomingOf(JSON.parse(data))
        try {
          link.receive(incoming)
        } catch {
          // Without an acknowledgement, DingTalk sends the message again in a minute.
          return
        }
        opened.send(headers.messageId, { status: "SUCCESS" })
      })
      const { subscriptions } = opened.config
      const { endpoint = "", ticket } = await requestDingTalk("/v1.0/gateway/connections/open", {
        ...login,
        subscriptions,
      })
      // Replaces the package's own `connect`, which uses no proxy, and hides the reason if the login is rejected.
      const inside = opened as unknown as { dw_url: string; sslopts: object; socket: WebSocket }
      inside.dw_url = `${endpoint}?ticket=${ticket}`
      inside.sslopts = { agent: proxyAgentFor(endpoint), handshakeTimeout: 15_000 }
      await opened._connect()
      inside.socket.on("message", data => {
        // If this fails, the old connection ends in ten seconds, and its `close` event reports it as lost.
        if (announcesDisconnect(data)) replace().catch(() => {})
      })
      inside.socket.on("close", () => {
        if (opened === client) link.lost(new Error("DingTalk ended the connection"))
      })
      return opened
    }

    async function replace() {
      const next = await open()
      if (isClosed) return next.disconnect()
      const last = client
      client = next
      last.disconnect()
    }

    return {
      async send(to, text, repliedTo) {
        const { address, until, mention } = repliedTo?.reply ?? {}
        if (!address || Number(until) < Date.now()) return sendDirectly(login, to, text)
        const at = mention && { atUserIds: [mention] }
        await requestDingTalk(address, { msgtype: "text", text: { content: text }, at })
      },
      check: () => accessTokenOf(login).then(() => undefined),
      close() {
        isClosed = true
        client.disconnect()
      },
    }
  },
})

/**
 * Whether a message announces the end of its connection. DingTalk renews connections now and then, and sends nothing
 * more through the old one until it closes it.
 */
const announcesDisconnect = (data: RawData): boolean =>
  JSON.parse(String(data)).headers?.topic === "disconnect"
