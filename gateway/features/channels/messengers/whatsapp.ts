import type { Agent } from "node:https"
import type { ILogger } from "baileys/lib/Utils/logger.js"
import { defineChannel, LoginRefused } from "../channel.ts"
import { proxyAgentFor } from "./choose-proxy-agent.ts"
import { pendingConnection } from "./pending-connection.ts"
import { openLogin } from "./whatsapp-login.ts"
import { incomingOf, newMessageId, quotedMessage } from "./whatsapp-message.ts"

const drop = () => {}
const silent: ILogger = {
  level: "silent",
  child: () => silent,
  trace: drop,
  debug: drop,
  info: drop,
  warn: drop,
  error: drop,
}

export const whatsapp = defineChannel({
  id: "whatsapp",
  name: "WhatsApp",
  credentials: {},
  defaultAccess: "allowFrom",
  maxMessageLength: 4096,

  async connect({ id }, link) {
    const baileys = await import("baileys")
    const { auth, save, me } = await openLogin(id)
    // WhatsApp rejects clients that are a few months old. If it can't be asked for the current version, this is the
    // package's own.
    const { version } = await baileys.fetchLatestWaWebVersion({ signal: AbortSignal.timeout(5000) })
    const socket = baileys.makeWASocket({
      auth,
      version,
      logger: silent,
      agent: proxyAgentFor("wss://web.whatsapp.com") as Agent,
      // Otherwise the phone would get no more notifications, and the agent's own messages would come back as new ones.
      markOnlineOnConnect: false,
      emitOwnEvents: false,
      shouldSyncHistoryMessage: () => false,
    })
    const { ready, end, done } = pendingConnection(link, "WhatsApp")
    socket.ev.on("creds.update", save)
    socket.ev.on("connection.update", ({ connection, lastDisconnect }) => {
      if (connection === "open") ready()
      if (connection === "close") end(disconnectError(lastDisconnect?.error))
    })
    socket.ev.on("messages.upsert", ({ messages }) => {
      for (const message of messages) {
        const incoming = incomingOf(message, me, baileys)
        if (incoming) link.receive(incoming)
      }
    })
    await done(() => socket.end(undefined))

    return {
      async send(to, text, repliedTo) {
        const quoted = repliedTo && quotedMessage(repliedTo)
        // For a preview, this machine would open the URLs in the reply.
        await socket.sendMessage(to, { text, linkPreview: null }, { messageId: newMessageId(), quoted })
      },
      async check() {
        if (!socket.ws.isOpen) throw new Error("WhatsApp is not connected")
      },
      close: () => socket.end(undefined),
    }
  },
})

function disconnectError(error: Error | undefined): Error {
  const code = (error as { output?: { statusCode: number } } | undefined)?.output?.statusCode
  if (code === 401)
    return new LoginRefused("The phone has unlinked WhatsApp. Scan the code on the channels page again.")
  if (code === 403) return new LoginRefused("WhatsApp has blocked this number.")
  return new Error(`WhatsApp ended the connection: ${error?.message ?? "no reason given"}`)
}
