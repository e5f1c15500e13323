import { startHttpService } from "./http-service.ts"

type Status = "scaned" | "expired" | "confirmed"

/** What the service returns for a bot whose login was confirmed. */
const bot = { ilink_bot_id: "A1b2@im.bot", bot_token: "wechat-token", ilink_user_id: "user-7" }

/** Starts a fake WeChat service for the login of a bot: it issues QR codes, and reports whether they were scanned. */
export async function startWeChat() {
  const codes: string[] = []
  const tags: unknown[] = []
  const waiting: Status[] = []
  let news = Promise.withResolvers<void>()

  const methods: Record<string, (query: URLSearchParams) => Promise<object | undefined>> = {
    async get_bot_qrcode(query) {
      if (query.get("bot_type") !== "3") return undefined
      codes.push(`https://wechat.invalid/scan?code=${codes.length + 1}`)
      return { qrcode: `code/${codes.length}`, qrcode_img_content: codes.at(-1) }
    },
    async get_qrcode_status(query) {
      if (query.get("qrcode") !== `code/${codes.length}`) return undefined
      // A request that the client has given up must not use up the status. The client has given it up if it has sent
      // another request since.
      const request = tags.length
      while (request === tags.length && !waiting.length) await news.promise
      if (request < tags.length) return undefined
      const status = waiting.shift()
      return status === "confirmed" ? { status, baseurl: service.url, ...bot } : { status }
    },
  }

  const service = await startHttpService(async ({ path, headers }) => {
    const { pathname, searchParams } = new URL(path, "http://wechat")
    tags.push(headers.skroutetag)
    const response = await methods[pathname.replace("/ilink/bot/", "")]?.(searchParams)
    return response ? Buffer.from(JSON.stringify(response)) : { status: 404, message: "Not found" }
  })

  return {
    /** Environment variables that make the application connect to it. */
    env: { TESSRO_WECHAT_URL: service.url },
    bot,
    /** Returns the content of all QR codes so far. */
    codes: () => codes,
    /** Returns the route tags (`SKRouteTag` headers) of all requests so far. */
    tags: () => tags,
    /** Simulates that somebody scans or confirms the current QR code, or that it expires. */
    happens(status: Status) {
      waiting.push(status)
      news.resolve()
      news = Promise.withResolvers()
    },
    close: service.close,
  }
}
