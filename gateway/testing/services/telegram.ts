import { startHttpService } from "./http-service.ts"
import type { Heard, Messenger } from "./messenger.ts"

const bot = { id: 1, is_bot: true, first_name: "Helper", username: "helper_bot" }
const botToken = "1:good"

export async function startTelegram(): Promise<Messenger> {
  const heard: Heard[] = []
  const updates: { update_id: number; message: object }[] = []
  /** Whoever asks for what comes behind an update has got it, and nobody gets it again. */
  let next = 0
  let wake = () => {}

  const methods: Record<string, (body: { offset?: number; chat_id: string; text: string }) => unknown> = {
    getMe: () => bot,
    deleteWebhook: () => true,
    async getUpdates({ offset = 0 }) {
      next = Math.max(next, offset)
      const fresh = () => updates.filter(({ update_id }) => update_id >= next)
      if (!fresh().length) await new Promise<void>(resolve => (wake = resolve))
      return fresh()
    },
    sendMessage({ chat_id, text }) {
      heard.push({ to: String(chat_id), text })
      return { message_id: heard.length, date: 0, chat: { id: chat_id }, text }
    },
  }

  const service = await startHttpService(async ({ path, body }) => {
    const [, token, name = ""] = path.split("/")
    if (token !== `bot${botToken}`)
      return { status: 401, ok: false, error_code: 401, description: "Unauthorized" }
    const method = methods[name]
    if (!method) return { status: 404, ok: false, error_code: 404, description: "Not Found" }
    return { ok: true, result: await method(body) }
  })

  return {
    env: { BRANTLIX_TELEGRAM_URL: service.url },
    account: { botToken },
    says(user, text, place) {
      const update_id = updates.length + 1
      const from = { id: Number(user), is_bot: false, first_name: `User ${user}` }
      const chat = place
        ? { id: Number(place.group), type: "group", title: "A group" }
        : { id: Number(user), type: "private" }
      const words = place?.mentions ? `@${bot.username} ${text}` : text
      updates.push({ update_id, message: { message_id: update_id, date: 0, from, chat, text: words } })
      wake()
    },
    heard: () => heard,
    breakDown: service.breakDown,
    close: service.close,
  }
}
