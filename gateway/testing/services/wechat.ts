import { startHttpService } from "./http-service.ts"

type Status = "scaned" | "expired" | "confirmed"

/** What the service tells of a bot that was confirmed. */
const bot = { ilink_bot_id: "A1b2@im.bot", bot_token: "wechat-token", ilink_user_id: "user-7" }

/** A local server that lets people log in as WeChat does: it hands out codes, and tells what became of them. */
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
      // Whoever asked before has gone, and must not take away the news.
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
    const answer = await methods[pathname.replace("/ilink/bot/", "")]?.(searchParams)
    return answer ? Buffer.from(JSON.stringify(answer)) : { status: 404, message: "Not found" }
  })

  return {
    /** Leads the application to it. */
    env: { TESSRO_WECHAT_URL: service.url },
    bot,
    /** The texts of all codes so far. */
    codes: () => codes,
    /** The route tags of all requests so far. */
    tags: () => tags,
    /** Somebody scans or confirms the code that is shown, or it gets too old. */
    happens(status: Status) {
      waiting.push(status)
      news.resolve()
      news = Promise.withResolvers()
    },
    close: service.close,
  }
}
