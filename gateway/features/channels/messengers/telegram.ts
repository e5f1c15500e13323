import { setImmediate } from "node:timers/promises"
import type { GrammyError, HttpError } from "grammy"
import { defineChannel, foreignResponse, LoginRefused } from "../channel.ts"
import { httpAgentOfAccount } from "./choose-proxy-agent.ts"
import { withAlbums } from "./telegram-albums.ts"
import { incomingOf } from "./telegram-message.ts"

const pollSeconds = 30

export const telegram = defineChannel({
  id: "telegram",
  name: "Telegram",
  credentials: { botToken: "TELEGRAM_BOT_TOKEN" },
  defaultAccess: "allowFrom",
  maxMessageLength: 4096,

  async connect({ login, settings }, link) {
    const { Api } = await import("grammy")
    const apiRoot = process.env.BRANTLIX_TELEGRAM_URL ?? "https://api.telegram.org"
    // The package declares types of its own for the options of `fetch`.
    const fetchOptions: object = { agent: await httpAgentOfAccount(apiRoot, settings.proxy) }
    const api = new Api(login.botToken, {
      apiRoot,
      baseFetchConfig: fetchOptions,
      timeoutSeconds: pollSeconds + 20,
    })
    const stop = new AbortController()
    const bot = await api.getMe().catch(fail)
    await api.deleteWebhook().catch(fail)

    const receive = withAlbums(link)
    async function listen() {
      // Requesting the updates from an offset on acknowledges all earlier ones.
      for (let offset = 0; !stop.signal.aborted; ) {
        const wanted = { offset, timeout: pollSeconds, allowed_updates: ["message" as const] }
        const updates = await api.getUpdates(wanted, stop.signal as never)
        for (const { update_id, message } of updates) {
          const incoming = message && incomingOf(message, bot)
          if (incoming) receive(incoming, message.media_group_id)
          offset = update_id + 1
          // Lets other work run: after a pause, one response has a hundred messages, and each is written to the disk.
          await setImmediate()
        }
      }
    }
    listen().catch(error => {
      if (!stop.signal.aborted) link.lost(readableError(error))
    })

    return {
      async send(to, text, repliedTo) {
        const { thread, message } = repliedTo?.reply ?? {}
        const place = {
          ...(thread && { message_thread_id: Number(thread) }),
          ...(message && {
            reply_parameters: { message_id: Number(message), allow_sending_without_reply: true },
          }),
        }
        await api.sendMessage(to, text, place).catch(fail)
      },
      check: () => api.getMe().then(() => undefined, fail),
      close: () => stop.abort(),
    }
  },
})

function fail(error: unknown): never {
  throw readableError(error)
}

/** Replaces the package's own error messages, which name its methods, and URLs that contain the token. */
function readableError(error: unknown): unknown {
  const { error_code, description } = Object(error) as Partial<GrammyError>
  if (error_code === 401 || error_code === 404)
    return new LoginRefused("Telegram refuses the bot token. Copy it again from the chat with BotFather.")
  if (description) return new Error(`Telegram: ${description}`)
  const { name, error: cause } = Object(error) as Partial<HttpError>
  if (name === "GrammyError") return foreignResponse("Telegram")
  if (name !== "HttpError") return error
  const { code } = Object(cause) as { code?: string }
  return new Error(`Telegram can't be reached${code ? ` (${code})` : ""}`)
}
