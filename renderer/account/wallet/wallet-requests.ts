/*
 * Turns the platform's loosely typed responses into the wallet's own types. Each request goes
 * through `platformRequest`; `dataOf` then unwraps the content and `numberIn` converts the
 * numbers, so callers get either a finite number or a fallback. Orders take two steps:
 * `createOrder` returns the number and the URL to pay at, and `requestOrderOutcome` later asks by
 * that number what became of the order.
 */
import { usePlatformApiKeyStore } from "../api-key-store.ts"
import { type PlatformBody, platformRequest } from "../platform-request.ts"
import { platformTime } from "./platform-time.ts"
import type { Price, RechargePackage, Tier } from "./price.ts"

/** The wallet's requests to the platform, whose numbers can be strings. */

export type PaymentMethod = "WeChat" | "Alipay" | "Transfer"

/**
 * Keeps the field names but makes the values optional and unknown, so the compiler demands a
 * conversion before they are used as a `T`.
 */
type Raw<T> = { [Field in keyof T]?: unknown }

/** The platform sends lists as `rows`, and all else as `data`. */
const dataOf = <Data>({ data, rows }: PlatformBody<Data>) => data ?? rows

/**
 * `Number` alone would turn null and a blank string into 0. Here both give undefined, as do "abc"
 * and infinity, while "12.5" gives 12.5.
 */
function numberIn(value: unknown): number | undefined {
  const isWritten = typeof value === "number" || (typeof value === "string" && value.trim() !== "")
  return isWritten && Number.isFinite(Number(value)) ? Number(value) : undefined
}

export const requestBalance = async (userId: string | number): Promise<number | undefined> =>
  numberIn(dataOf(await platformRequest(`/ai/vip/balance?userId=${encodeURIComponent(userId)}`)))

/**
 * Settings carry their value in `msg`, not in `data` or `rows`.
 */
const requestSetting = async (name: string): Promise<number | undefined> =>
  numberIn((await platformRequest(`/system/config/configKey/${name}`)).msg)

export const requestCoinRate = () => requestSetting("CNY_TO_ORMICOIN")
export const requestMinimumRecharge = () => requestSetting("sys_minimum_recharge")

export async function requestPackage(): Promise<RechargePackage | undefined> {
  const body = await platformRequest<Raw<RechargePackage>[]>("/ai/setting/list?packageType=2")
  // Only the first package in the list counts. An empty or missing list gives undefined.
  const [first] = dataOf(body) ?? []
  if (!first) return undefined
  // The tiers keep the platform's order, and `priceOf` relies on it being ascending. A tier
  // without a readable discount gets 100 percent, which means no extra coins.
  const options = Array.isArray(first.packageOptions) ? (first.packageOptions as Raw<Tier>[]) : []
  return {
    id: first.id as RechargePackage["id"],
    price: numberIn(first.price) ?? 0,
    token: numberIn(first.token) ?? 0,
    packageOptions: options.map(tier => ({
      id: tier.id as Tier["id"],
      description: String(tier.description ?? ""),
      actualPrice: numberIn(tier.actualPrice) ?? 0,
      originalRate: numberIn(tier.originalRate) ?? 0,
      discountRate: numberIn(tier.discountRate) ?? 100,
      isHot: numberIn(tier.isHot) ?? 0,
    })),
  }
}

/**
 * A transfer is excluded because `methods` has no entry for it.
 */
interface NewOrder {
  userId: string | number
  packageId: RechargePackage["id"]
  price: Price
  method: Exclude<PaymentMethod, "Transfer">
}

export interface Order {
  orderNo: string
  /** The URL in the QR code for the payment. */
  payCodeUrl: string
}

/**
 * The methods differ in the code they send and in the response field that holds their URL.
 */
const methods = {
  Alipay: { paymentMethod: "1", codeField: "aliCodeUrl" },
  WeChat: { paymentMethod: "2", codeField: "wxCodeUrl" },
} as const

export const orderFailedText = "创建订单失败"

/** Must never be retried automatically: each request that arrives creates an order. */
export async function createOrder({ userId, packageId, price, method }: NewOrder): Promise<Order> {
  const { paymentMethod, codeField } = methods[method]
  // The amount is sent as text with two decimals, so 100 becomes "100.00". `totalToken` already
  // includes the extra coins.
  const body: PlatformBody<Record<string, string>> = await platformRequest("/ai/order/createOrder", {
    method: "POST",
    body: {
      userId,
      packageIdList: [packageId ?? 0],
      allToken: price.totalToken,
      moneyList: [price.actualPrice.toFixed(2)],
      tokenList: [price.totalToken],
      packageType: "2",
      paymentMethod,
      openSource: 2,
    },
  })
  // Both fields are required: without the URL there is nothing to scan, and without the number the
  // outcome can't be requested.
  const { orderNo, [codeField]: payCodeUrl } = dataOf(body) ?? {}
  if (!orderNo || !payCodeUrl) throw new Error(body.msg || orderFailedText)
  return { orderNo, payCodeUrl }
}

export type OrderOutcome = "paid" | "failed" | "expired"

/** Returns undefined while the order awaits its payment. */
export async function requestOrderOutcome(orderNo: string): Promise<OrderOutcome | undefined> {
  const path = `/ai/order/getOrderByOrderNo?orderNo=${encodeURIComponent(orderNo)}`
  const order = dataOf(await platformRequest<Raw<{ orderStatus: 0; validDate: 0 }>>(path))
  // A response without an order also gives undefined, so it looks like one that is still unpaid.
  return order && outcomeOf(order, usePlatformApiKeyStore.getState().utcOffset)
}

/** The payment's status counts before the expiry: an order that was paid in time may be checked later. */
export function outcomeOf(
  { orderStatus, validDate }: Raw<{ orderStatus: 0; validDate: 0 }>,
  utcOffset: string,
): OrderOutcome | undefined {
  // `String` lets the status arrive as 1 or "1".
  if (String(orderStatus) === "1") return "paid"
  if (String(orderStatus) === "4") return "failed"
  // An unreadable date becomes NaN, and comparing with NaN is false, so such an order doesn't
  // expire.
  return validDate && platformTime(String(validDate), utcOffset) < Date.now() ? "expired" : undefined
}
