/*
 * Serves lists of made-up records, filtered by time and cut into pages. `openRecords` generates
 * the charges when it is called, because their links need the service's address, while the other
 * lists are built once when the module loads. A request for charges or payments goes through
 * `between` first and `page` second, so totals count the filtered rows.
 */
import type { FakeResponse, ReceivedRequest } from "../http-service.ts"
import { done, type Person } from "./accounts.ts"
import { days, minutes, platformTime } from "./times.ts"

/** The routes for records: what the platform charged, what was paid, and what was passed on to staff. */
export function openRecords(url: () => string, whoAsks: (asked: ReceivedRequest) => Person | undefined) {
  // Calls `url` at once, so the service must have started before `openRecords` is called.
  const charged = Array.from({ length: 43 }, (_, index) => charge(index, url()))
  const page = (asked: ReceivedRequest, rows: object[]) => {
    // The path has no host, so `URL` needs a base to parse it.
    const query = new URL(asked.path, url()).searchParams
    const [number, size] = [Number(query.get("pageNum") ?? 1), Number(query.get("pageSize") ?? 10)]
    // Pages count from 1: page 2 of size 10 is `slice(10, 20)`. A page behind the end has no rows
    // but still the full total.
    return { ...done, total: rows.length, rows: rows.slice((number - 1) * size, number * size) }
  }
  // Takes the dates from the body, but `page` still reads the page number and size from the query.
  const billed = (asked: ReceivedRequest, rows: { time: string }[]) =>
    page(asked, between(rows, "time", asked.body.startDate, asked.body.endDate))

  const routes: Record<string, (asked: ReceivedRequest) => FakeResponse> = {
    "/ai/consumeSource/list": () => ({ ...done, rows: sources, total: sources.length }),
    "/ai/vip/consumption/page"(asked) {
      const query = new URL(asked.path, url()).searchParams
      return page(asked, between(charged, "createTime", query.get("startTime"), query.get("endTime")))
    },
    "/ai/vip/consumption/detail": () => ({ ...done, data: [] }),
    "/system/user/getMasterSubUserInfo"(asked) {
      // `respondTo` in platform.ts has already refused requests whose key belongs to nobody, so
      // there is a person here.
      const { isMaster, userId, nickName } = whoAsks(asked)!
      return { ...done, data: { isMaster, currentUser: { userId, nickName } } }
    },
    "/ai/order/signRecord": asked => billed(asked, signed),
    "/ai/order/ormiTokenRecord": asked => billed(asked, recharged),
    "/ai/user/allocation/log/list": () => ({ ...done, data: handedOn }),
  }
  return routes
}

function between<Field extends string>(
  rows: Record<Field, string>[],
  field: Field,
  from?: string | null,
  to?: string | null,
) {
  // Comparing strings works because `platformTime` writes the year first and pads each part to a
  // fixed width. Both bounds are inclusive, and a missing or empty one doesn't filter.
  return rows.filter(row => (!from || row[field] >= from) && (!to || row[field] <= to))
}

const sources = [
  { sourceValue: "auto", sourceCode: "0", sourceName: "自动", sourceType: "OTHER" },
  { sourceValue: "chat", sourceCode: "8", sourceName: "对话", sourceType: "CHAT_MODEL" },
  { sourceValue: "image", sourceCode: "12", sourceName: "图片生成", sourceType: "MEDIA" },
  { sourceValue: "video", sourceCode: "13", sourceName: "视频生成", sourceType: "MEDIA" },
  { sourceValue: "speech", sourceCode: "14", sourceName: "语音合成", sourceType: "MEDIA" },
]

/**
 * Each charge is further back than the one before, by a growing distance. In every ten, one is for images, one for a
 * video and one for speech.
 */
function charge(index: number, url: string) {
  // Index 0 is now, 1 is half an hour ago, 2 is two hours ago, and the last, 42, is 1764 half
  // hours or 36.75 days ago. The rows are therefore sorted from new to old.
  const createTime = platformTime(Date.now() - index ** 2 * 30 * minutes)
  const base = { id: index + 1, createTime, dimensionInfo: "{}", url: "" }
  if (index % 10 === 3) {
    // Two addresses in one string, separated by a comma.
    const images = `${url}/media/one.svg,${url}/media/two.svg`
    return { ...base, source: 12, ormicoin: "24", url: images, consumptionDetail: "" }
  }
  if (index % 10 === 5)
    return { ...base, source: 13, ormicoin: 1234, url: `${url}/media/film.webm`, consumptionDetail: "" }
  if (index % 10 === 7)
    return { ...base, source: 14, ormicoin: 0.5, url: `${url}/media/sound.wav`, consumptionDetail: "" }
  const dimensionInfo = JSON.stringify({ model: index % 2 ? "lumarix-large" : "lumarix-small" })
  // The source is a string here and a number in the rows above, so a reader has to cope with both.
  return { ...base, source: "8", dimensionInfo, ormicoin: index * 1.37, consumptionDetail: "1,024 tokens" }
}

/**
 * Steps of three days, starting 0.3 days back: index 0 is 7.2 hours ago, index 1 is 3.3 days ago.
 */
const ago = (index: number) => platformTime(Date.now() - (index + 0.1) * 3 * days)

/**
 * With the default page size of 10, these 23 rows fill two pages and leave three rows for a third.
 */
const signed = Array.from({ length: 23 }, (_, index) => ({
  name: `员工 ${index + 1}`,
  paymentMethod: (index % 5) + 1,
  money: 199,
  type: index % 3 ? "1" : "0",
  giftToken: 2000,
  deductedOrmiToken: index * 150,
  time: ago(index),
  orderId: `sign-${index + 1}`,
}))

const recharged = Array.from({ length: 12 }, (_, index) => ({
  money: 100 * (index + 1),
  token: 1000 * (index + 1),
  time: ago(index),
  orderId: `recharge-${index + 1}`,
}))

const handedOn = Array.from({ length: 4 }, (_, index) => ({
  fromUserNickName: "晨光科技",
  toUserNickName: `员工 ${index + 1}`,
  amount: 500 * (index + 1),
  remark: index % 2 ? "" : "月度分配",
  createTime: ago(index),
}))
