import type { WebSocket } from "ws"
import { defineChannel } from "../channel.ts"
import { accessTokenOf, askDingTalk, writeUnasked } from "./dingtalk-api.ts"
import { incomingOf } from "./dingtalk-message.ts"
import { agentFor } from "./proxy-agent.ts"

export const dingtalk = defineChannel({
  id: "dingtalk",
  name: "DingTalk",
  credentials: { clientId: undefined, clientSecret: undefined },
  hears: "everybody",
  longestText: 5000,

  async connect({ login }, link) {
    const { DWClient, TOPIC_ROBOT } = await import("dingtalk-stream")
    const client = new DWClient({ ...login, keepAlive: true })
    client.config.autoReconnect = false
    client.registerCallbackListener(TOPIC_ROBOT, ({ headers, data }) => {
      const incoming = incomingOf(JSON.parse(data))
      try {
        link.receive(incoming)
      } catch {
        // Without a receipt it comes again in a minute.
        return
      }
      client.send(headers.messageId, { status: "SUCCESS" })
    })
    const { subscriptions } = client.config
    const { endpoint = "", ticket } = await askDingTalk("/v1.0/gateway/connections/open", {
      ...login,
      subscriptions,
    })
    // Its own way there takes no proxy, and keeps the reason to itself when the login is refused.
    const inside = client as unknown as { dw_url: string; sslopts: object; socket: WebSocket }
    inside.dw_url = `${endpoint}?ticket=${ticket}`
    inside.sslopts = { agent: agentFor(endpoint), handshakeTimeout: 15_000 }
    await client._connect()
    inside.socket.on("close", () => link.lost(new Error("DingTalk ended the connection")))

    return {
      async send(to, text, answered) {
        const { address, until } = answered?.reply ?? {}
        if (!address || Number(until) < Date.now()) return writeUnasked(login, to, text)
        await askDingTalk(address, { msgtype: "text", text: { content: text } })
      },
      check: () => accessTokenOf(login).then(() => undefined),
      close: () => client.disconnect(),
    }
  },
})
