import { sleep } from "../core/sleep.ts"
import type { PlatformHandlers } from "./platform-handlers.ts"
import { urlOptions } from "./url-options.ts"

/**
 * Simulates a company's account with 26 charges. With "?usage=staff" in the page's URL, it belongs to a staff member,
 * and with "?usage=none", there are no records. The platform is unreachable while the browser is offline.
 */
const usageOption = urlOptions.get("usage")

const time = (hoursAgo: number) => new Date(Date.now() - hoursAgo * 3_600_000).toLocaleString("sv-SE")

const chat = (model: string, ormicoin: number, consumptionDetail: string) => ({
  source: "8",
  dimensionInfo: JSON.stringify({ model }),
  ormicoin,
  consumptionDetail,
})

const made = (source: string, ormicoin: string, ...files: string[]) => ({
  source,
  ormicoin,
  url: files.map(file => `https://made.example/${file}?sign=4.2`).join(","),
})

const charges = Array.from({ length: 26 }, (_, index) => {
  const kinds = [
    chat("qwen3-coder", 4.2, "18,420 tokens in, 2,316 out"),
    made("21", "24", "mug-1.png", "mug-2.png", "mug-3.png"),
    chat("qwen3-max", 12.75, "42,903 tokens in, 5,128 out"),
    made("22", "180", "mug.mp4"),
    made("23", "3.5", "read-aloud.mp3"),
    chat("deepseek-v3.2", 0.86, "9,655 tokens in, 1,204 out"),
  ]
  return {
    id: index + 1,
    ...kinds[index % kinds.length],
    createTime: time(index < 16 ? index / 4 : 200 + index),
  }
})

const signings = [
  ["Jonas Weber", 1, 3600, "1", 36000, 21480, 310],
  ["Marta Lindqvist", 2, 1200, 0, 12000, 3915, 700],
  ["Priya Nair", 4, 1200, "0", 12000, 8260, 890],
].map(([name, paymentMethod, money, type, giftToken, deductedOrmiToken, hours]) => ({
  ...{ name, paymentMethod, money, type, giftToken, deductedOrmiToken },
  time: time(Number(hours)),
}))

const recharges = [
  { money: 2000, token: 22000, time: time(220), orderId: "20261222093014287641" },
  { money: 500, token: 5000, time: time(740), orderId: "20261130174451902318" },
]

const transfers = [
  { toUserNickName: "Jonas Weber", amount: 5000, remark: "Trade fair pictures", createTime: time(219) },
  { toUserNickName: "Marta Lindqvist", amount: 1500, remark: "", createTime: time(650) },
].map(transfer => ({ fromUserNickName: "Anna K.", ...transfer }))

const models = { "qwen3-coder": "Qwen3 Coder", "qwen3-max": "Qwen3 Max", "deepseek-v3.2": "DeepSeek V3.2" }

const sources = [
  { sourceValue: "auto", sourceCode: "0", sourceName: "Automatic", sourceType: "CHAT_MODEL" },
  { sourceValue: "chat", sourceCode: "8", sourceName: "Chat", sourceType: "CHAT_MODEL" },
  { sourceValue: "image", sourceCode: "21", sourceName: "Image generation", sourceType: "MEDIA" },
  { sourceValue: "video", sourceCode: "22", sourceName: "Video generation", sourceType: "MEDIA" },
  { sourceValue: "speech", sourceCode: "23", sourceName: "Text to speech", sourceType: "MEDIA" },
]

const pageOf =
  (all: { createTime?: string; time?: string }[]): PlatformHandlers[string] =>
  ({ query, body }) => {
    const start = query.get("startTime") ?? (body as { startDate?: string })?.startDate ?? ""
    const rows =
      usageOption === "none" ? [] : all.filter(({ createTime, time = createTime }) => time! >= start)
    const size = Number(query.get("pageSize"))
    const first = (Number(query.get("pageNum")) - 1) * size
    return { code: 200, rows: rows.slice(first, first + size), total: rows.length }
  }

const handlers: PlatformHandlers = {
  "POST /ai/consumeSource/list": () => ({ code: 200, rows: sources }),
  "GET /system/dict/data/type/sys_openai_chat_model": () => ({
    code: 200,
    data: Object.entries(models).map(([dictValue, dictLabel]) => ({ dictValue, dictLabel, status: "0" })),
  }),
  "GET /ai/vip/consumption/page": pageOf(charges),
  "GET /ai/vip/consumption/detail": () => ({ code: 200, data: [] }),
  "GET /system/user/getMasterSubUserInfo": () => ({
    code: 200,
    data: { isMaster: usageOption === "staff" ? "0" : "1", currentUser: { userId: 1042 } },
  }),
  "POST /ai/order/signRecord": pageOf(signings),
  "POST /ai/order/ormiTokenRecord": pageOf(recharges),
  "GET /ai/user/allocation/log/list": () => ({ code: 200, data: usageOption === "none" ? [] : transfers }),
}

export const fakeUsage: PlatformHandlers = Object.fromEntries(
  Object.entries(handlers).map(([name, handler]) => [
    name,
    async request => {
      await sleep(150)
      // Rejects while the browser is offline. `navigator.onLine` is also false on a machine without any network, where
      // this must work.
      await fetch(location.pathname, { method: "HEAD" })
      return handler(request)
    },
  ]),
)
