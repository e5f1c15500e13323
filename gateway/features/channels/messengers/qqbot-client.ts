import type { Bot, ReceiverMode } from "qq-official-bot"
import { foreignResponse, type Link, LoginRefused, secretRefused } from "../channel.ts"
import { pendingConnection } from "./pending-connection.ts"
import { letSocketsUseProxy } from "./websocket-proxy.ts"

export type Client = Bot<ReceiverMode.WEBSOCKET>

/** The error codes for an unknown app, and for a wrong secret. */
const refusals = [100007, 100016]
/** The codes with which QQ closes the connection of a bot that it has taken down or banned. */
const takenDown = [4914, 4915]

export async function openClient(login: { appId: string; clientSecret: string }, link: Link) {
  letSocketsUseProxy("qq-official-bot")
  const { Bot, ReceiverMode } = await import("qq-official-bot")
  const bot: Client = withoutErrorListeners(
    () =>
      new Bot({
        appid: login.appId,
        secret: login.clientSecret,
        mode: ReceiverMode.WEBSOCKET,
        intents: ["GROUP_AND_C2C_EVENT"],
        logLevel: "off",
        // Milliseconds. The package's default is five seconds, but QQ takes longer for some messages.
        timeout: 15_000,
        // The package still resumes a connection that QQ renews. A lost client is replaced by `AccountConnection`.
        maxRetries: 0,
        maxRetry: -1,
      }),
  )
  // The package's own proxy support would speak HTTP to a SOCKS proxy. Without it, Node's global agent uses the right
  // protocol.
  bot.request.defaults.proxy = false
  const service = process.env.BRANTLIX_QQBOT_URL
  if (service) {
    bot.request.interceptors.request.use(request =>
      Object.assign(request, { baseURL: service, url: request.url?.replace(/^https:\/\/[^/]+/, "") }),
    )
  }
  await checkLogin(bot, login)

  const { ready, end, done } = pendingConnection(link, "QQ")
  bot.receiver.on("ready", ready)
  bot.receiver.on("error", end)
  bot.receiver.on("close", (code: number) => {
    end(
      takenDown.includes(code)
        ? new LoginRefused("QQ has taken the bot down. Its page for developers says why.")
        : new Error(`QQ ended the connection (${code})`),
    )
  })
  bot.sessionManager
    .getAccessToken()
    .then(() => bot.receiver.start(bot.sessionManager))
    .catch(end)
  await done(() => closeClient(bot))
  return bot
}

/**
 * Requests a token only to check the login. The package does so, too, but tries three times, and then hides the reason.
 */
async function checkLogin(bot: Client, login: object) {
  const { data } = await bot.request.post("https://bots.qq.com/app/getAppAccessToken", login).catch(error => {
    throw new Error(`QQ can't be reached: ${error.message}`)
  })
  if (refusals.includes(data.code)) throw secretRefused("QQ")
  if (data.access_token) return
  throw data.message ? new Error(`QQ: ${data.message} (${data.code})`) : foreignResponse("QQ")
}

/** Removes the listeners for uncaught errors that `make` adds: each bot would catch those of the whole gateway. */
function withoutErrorListeners<T>(make: () => T): T {
  const faults = ["uncaughtException", "unhandledRejection"]
  const before = faults.map(fault => process.rawListeners(fault))
  const made = make()
  for (const [index, fault] of faults.entries()) {
    for (const listener of process.rawListeners(fault))
      if (!before[index]?.includes(listener)) process.off(fault, listener as () => void)
  }
  return made
}

/**
 * Stops a client for good. The package's own `stop` would leave a timer that renews the login for ever, and a reconnect
 * that has already begun.
 */
export async function closeClient(bot: Client) {
  const inside = bot.sessionManager as unknown as { authManager: { destroy(): void } }
  inside.authManager.destroy()
  Object.assign(bot.receiver, { connect: async () => {} })
  await bot.stop()
}
