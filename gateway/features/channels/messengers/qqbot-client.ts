import type { Bot, ReceiverMode } from "qq-official-bot"
import { type Link, LoginRefused, notItsAnswer, secretRefused } from "../channel.ts"
import { opening } from "./pending-connection.ts"
import { letSocketsUseProxy } from "./websocket-proxy.ts"

export type Client = Bot<ReceiverMode.WEBSOCKET>

/** An unknown app, and a secret that isn't its own. */
const refusals = [100007, 100016]
/** How QQ ends the connection of a bot that it has taken down or banned. */
const takenDown = [4914, 4915]

export async function openClient(login: { appId: string; clientSecret: string }, link: Link) {
  letSocketsUseProxy("qq-official-bot")
  const { Bot, ReceiverMode } = await import("qq-official-bot")
  const bot: Client = withoutFaultListeners(
    () =>
      new Bot({
        appid: login.appId,
        secret: login.clientSecret,
        mode: ReceiverMode.WEBSOCKET,
        intents: ["GROUP_AND_C2C_EVENT"],
        logLevel: "off",
        // Left to itself it gives up after five seconds, and QQ takes longer over some messages.
        timeout: 15_000,
        // It takes up a connection that QQ renews. One that is lost is made anew around this file.
        maxRetries: 0,
        maxRetry: -1,
      }),
  )
  // It would speak HTTP to a SOCKS proxy. Left to itself, the program's own agent takes the right one.
  bot.request.defaults.proxy = false
  const service = process.env.BRANTLIX_QQBOT_URL
  if (service) {
    bot.request.interceptors.request.use(request =>
      Object.assign(request, { baseURL: service, url: request.url?.replace(/^https:\/\/[^/]+/, "") }),
    )
  }
  await checkLogin(bot, login)

  const { ready, end, done } = opening(link, "QQ")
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

/** The package asks for this too, but three times, and then keeps the reason to itself. */
async function checkLogin(bot: Client, login: object) {
  const { data } = await bot.request.post("https://bots.qq.com/app/getAppAccessToken", login).catch(error => {
    throw new Error(`QQ can't be reached: ${error.message}`)
  })
  if (refusals.includes(data.code)) throw secretRefused("QQ")
  if (data.access_token) return
  throw data.message ? new Error(`QQ: ${data.message} (${data.code})`) : notItsAnswer("QQ")
}

/** Each bot would listen to the faults of the whole program. */
function withoutFaultListeners<T>(make: () => T): T {
  const faults = ["uncaughtException", "unhandledRejection"]
  const before = faults.map(fault => process.rawListeners(fault))
  const made = make()
  for (const [index, fault] of faults.entries()) {
    for (const listener of process.rawListeners(fault))
      if (!before[index]?.includes(listener)) process.off(fault, listener as () => void)
  }
  return made
}

/** Its own way leaves the login being renewed for ever, and a connection that it is just taking up again. */
export async function closeClient(bot: Client) {
  const inside = bot.sessionManager as unknown as { authManager: { destroy(): void } }
  inside.authManager.destroy()
  Object.assign(bot.receiver, { connect: async () => {} })
  await bot.stop()
}
