import { startHttpService } from "./http-service.ts"
import type { BotMessage, Messenger } from "./messenger.ts"

const bot = { id: 1, is_bot: true, first_name: "Helper", username: "helper_bot" }
const botToken = "1:good"
const noSuchMessage = {
  status: 400,
  ok: false,
  error_code: 400,
  description: "Bad Request: message to be replied not found",
}
const blocked = {
  status: 403,
  ok: false,
  error_code: 403,
  description: "Forbidden: bot was blocked by the user",
}

type Reply = { message_id: number; allow_sending_without_reply?: boolean }
type Asked = { offset?: number; chat_id: string; text: string; reply_parameters?: Reply }

type Telegram = Messenger & {
  /** Sends an album from a user: a photo for each caption, and null for a photo without one. */
  sendAlbum(user: string, ...captions: (string | null)[]): void
  /** How many of the bot's messages it has rejected because of `rejectMessages`. */
  rejectedCount(): number
}

export async function startTelegram(): Promise<Telegram> {
  const botMessages: BotMessage[] = []
  const updates: { update_id: number; message: object }[] = []
  /** The id of the next update. Requesting it confirms all earlier ones, which nobody gets again. */
  let next = 0
  let wake = () => {}
  let isRejecting = false
  let rejectedCount = 0

  const methods: Record<string, (body: Asked) => unknown> = {
    getMe: () => bot,
    deleteWebhook: () => true,
    async getUpdates({ offset = 0 }) {
      next = Math.max(next, offset)
      const fresh = () => updates.filter(({ update_id }) => update_id >= next)
      if (!fresh().length) await new Promise<void>(resolve => (wake = resolve))
      return fresh()
    },
    sendMessage({ chat_id, text, reply_parameters: reply }) {
      botMessages.push({ to: String(chat_id), text, repliesTo: known(reply) })
      return { message_id: botMessages.length, date: 0, chat: { id: chat_id }, text }
    },
  }

  const known = (reply?: Reply) =>
    updates.some(({ update_id }) => update_id === reply?.message_id) ? String(reply?.message_id) : undefined

  const service = await startHttpService(async ({ path, body }) => {
    const [, token, name = ""] = path.split("/")
    if (token !== `bot${botToken}`)
      return { status: 401, ok: false, error_code: 401, description: "Unauthorized" }
    if (name === "sendMessage" && isRejecting) {
      rejectedCount++
      return blocked
    }
    const reply: Reply | undefined = body.reply_parameters
    if (reply && !reply.allow_sending_without_reply && !known(reply)) return noSuchMessage
    const method = methods[name]
    if (!method) return { status: 404, ok: false, error_code: 404, description: "Not Found" }
    return { ok: true, result: await method(body) }
  })

  function tell(user: string, chat: object, content: object) {
    const update_id = updates.length + 1
    const from = { id: Number(user), is_bot: false, first_name: `User ${user}` }
    updates.push({ update_id, message: { message_id: update_id, date: 0, from, chat, ...content } })
    wake()
  }
  const chatWith = (user: string) => ({ id: Number(user), type: "private" })

  return {
    env: { BRANTLIX_TELEGRAM_URL: service.url },
    account: { botToken },
    sendToBot(user, text, place) {
      const chat = place ? { id: Number(place.group), type: "group", title: "A group" } : chatWith(user)
      tell(user, chat, { text: place?.mentions ? `@${bot.username} ${text}` : text })
    },
    sendAlbum(user, ...captions) {
      const media_group_id = `album-${updates.length}`
      const photo = [{ file_id: "f", file_unique_id: "u", width: 90, height: 60 }]
      for (const caption of captions)
        tell(user, chatWith(user), { media_group_id, photo, ...(caption && { caption }) })
    },
    rejectMessages(isOn = true) {
      isRejecting = isOn
    },
    rejectedCount: () => rejectedCount,
    sentByBot: () => botMessages,
    breakDown: service.breakDown,
    close: service.close,
  }
}
