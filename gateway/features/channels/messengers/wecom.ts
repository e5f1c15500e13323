import type { WSClientOptions } from "@wecom/aibot-node-sdk"
import { defineChannel, foreignResponse, secretRefused } from "../channel.ts"
import { proxyAgentFor } from "./choose-proxy-agent.ts"
import { pendingConnection } from "./pending-connection.ts"
import { incomingOf, rememberChat } from "./wecom-message.ts"

const service = "wss://openws.work.weixin.qq.com"

export const wecom = defineChannel({
  id: "wecom",
  name: "WeCom",
  credentials: { botId: undefined, secret: undefined },
  defaultAccess: "everybody",
  // WeCom's limit is 20,480 bytes, and a Chinese character has three.
  maxMessageLength: 6800,
  showsMarkdown: true,

  async connect({ id, login }, link) {
    const { WSClient } = await import("@wecom/aibot-node-sdk")
    const wsUrl = process.env.BRANTLIX_WECOM_URL ?? service
    const client = new WSClient({
      ...login,
      wsUrl,
      wsOptions: { agent: proxyAgentFor(wsUrl) } as WSClientOptions["wsOptions"],
      // The package doesn't reconnect: `AccountConnection` replaces a lost client.
      maxReconnectAttempts: 0,
      maxAuthFailureAttempts: 0,
    })
    const { ready, end, done } = pendingConnection(link, "WeCom")
    client.on("authenticated", ready)
    client.on("error", error => end(readableError(error)))
    client.on("disconnected", reason => end(new Error(`WeCom ended the connection: ${reason}`)))
    client.on("message", ({ body, headers }) => {
      if (!body) return
      const incoming = incomingOf(body)
      link.receive(incoming)
      rememberChat(id, incoming.to, headers.req_id)
    })
    client.connect()
    await done(() => client.disconnect())

    return {
      async send(to, text) {
        const chatId = to.replace(/^wecom:/, "")
        await client.sendMessage(chatId, { msgtype: "markdown", markdown: { content: text } }).catch(fail)
      },
      async check() {
        if (!client.isConnected) throw new Error("WeCom is not connected")
      },
      close: () => client.disconnect(),
    }
  },
})

/** Finds the codes for "busy" and "too many calls", which are transient and say nothing about the login. */
const transientError = /\(code: (-1|45009)\)/

function readableError(error: Error): Error {
  const [, status] = /^Unexpected server response: (\d+)/.exec(error.message) ?? []
  if (status) return foreignResponse("WeCom", Number(status))
  if (!error.message.startsWith("Authentication failed")) return new Error(`WeCom: ${error.message}`)
  if (transientError.test(error.message)) return new Error("WeCom is busy")
  return secretRefused("WeCom")
}

/** The package rejects with the service's response, not with an `Error`. */
function fail(response: { message?: string; errmsg?: string; errcode?: number }): never {
  throw new Error(`WeCom: ${response.message ?? `${response.errmsg} (${response.errcode})`}`)
}
