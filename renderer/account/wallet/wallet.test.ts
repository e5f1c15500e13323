/*
 * Runs the real wallet store against a test host that holds each platform request until the test
 * answers it. That lets a test close the dialog or sign out while a request is in flight and then
 * check the state. `beforeEach` signs a user in and prepares a purchase, while the gateway's calls
 * are answered at once and recorded. Since `nextRequest` checks the path, the tests also fix the
 * order of the requests.
 */
import { afterAll, beforeEach, expect, test, vi } from "vitest"
import type { PlatformRequest } from "../../../common/host/apiKey.ts"
import { getSession, setSession } from "../../acp/session/session-store.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { installTestHost } from "../../dev/test-host.ts"
import { usePlatformApiKeyStore } from "../api-key-store.ts"
import { outcomeOf } from "./wallet-requests.ts"
import { useWalletStore } from "./wallet-store.ts"

vi.spyOn(console, "info").mockImplementation(() => {})
const host = installTestHost()
afterAll(host.remove)

/**
 * Wraps the fields twice: in the HTTP result and in the platform's own envelope with its `code`.
 */
const body = (fields: object) => ({ success: true as const, status: 200, body: { code: 200, ...fields } })
/**
 * Has to be called anew for each check, because `getState` returns a snapshot that later updates
 * don't change.
 */
const wallet = () => useWalletStore.getState()
/** The calls to the gateway in this test. */
let gatewayCalls: string[]

beforeEach(() => {
  // Signing out first makes the next line a change of user, which resets the wallet left by the
  // previous test. The wallet's own values must therefore be set afterwards.
  usePlatformApiKeyStore.setState({ saved: false, info: null })
  usePlatformApiKeyStore.setState({ saved: true, info: { userId: 42 } })
  // 100 yuan just reach the initial minimum of 100, and at 10 coins per yuan they buy 1000 coins.
  useWalletStore.setState({ ormiCoinRate: 10, customInput: 100, dialogOpen: true })
  gatewayCalls = []
  host.always("providers", "clearAuthLockouts", ({ providerId }) => {
    gatewayCalls.push(`unlock ${providerId}`)
    return { success: true }
  })
  host.always("gateway", "restart", payload => {
    gatewayCalls.push(`restart ${payload?.reason}`)
    return { success: true }
  })
  host.always("gateway", "status", () => ({ state: "running", port: 1 }))
})

/** Returns the next request to the platform, which has to be for this path. */
async function nextRequest(path: string) {
  const call = await host.call("apiKey", "proxy")
  expect(call.payload.path).toContain(path)
  return call
}

const loadBalance = async (balance: unknown) => {
  // Not awaited yet: the promise can't settle before the request below has been answered.
  const loaded = wallet().refreshBalance()
  await (await nextRequest("/ai/vip/balance?userId=42")).respond(body({ data: balance }))
  await loaded
}

/**
 * The URL is in the WeChat field because that is the method selected after a reset.
 */
const order = body({ data: { orderNo: "N1", wxCodeUrl: "weixin://pay" } })

/** Makes a chat with one of the platform's models fail. */
function failChats(error: string) {
  // The error goes into both the chat store and the ACP session, since a recharge has to clear it
  // in both.
  useChatStore.setState({
    currentSessionKey: "agent:main:main",
    sessions: [{ key: "agent:main:main", model: "custom-lumarixa/large", hasActiveRun: true }],
    runError: error,
  })
  setSession({ activeSessionKey: "agent:main:main", error })
}

// The first two rows have long expired, yet their status decides. The last one has no expiry date
// and stays open.
test.each([
  ["1", "2020-01-01 00:00:00", "paid"],
  [4, "2020-01-01 00:00:00", "failed"],
  ["0", "2020-01-01 00:00:00", "expired"],
  ["0", "2999-01-01 00:00:00", undefined],
  ["0", null, undefined],
])("an order with status %s, valid until %s, is %s", (orderStatus, validDate, outcome) =>
  expect(outcomeOf({ orderStatus, validDate }, "")).toBe(outcome),
)

test("an order's expiry date is read in the platform's time zone", () => {
  // The text shows the time eight hours and one minute ahead of UTC. Read at +08:00 the order has
  // a minute left; read at +09:00 it ended 59 minutes ago.
  const validDate = new Date(Date.now() + 8 * 3_600_000 + 60_000).toISOString().slice(0, 19).replace("T", " ")
  expect(outcomeOf({ validDate }, "+08:00")).toBeUndefined()
  expect(outcomeOf({ validDate }, "+09:00")).toBe("expired")
})

test("clicking twice creates only one order", async () => {
  wallet().startBuy()
  wallet().startBuy()
  const { payload, respond } = await nextRequest("/ai/order/createOrder")
  expect((payload as PlatformRequest).body).toMatchObject({
    ...{ userId: 42, allToken: 1000, tokenList: [1000], moneyList: ["100.00"], paymentMethod: "2" },
  })
  await respond(order)
  // With no request waiting, the second click has sent nothing.
  expect(host.waiting()).toEqual([])
  expect(wallet()).toMatchObject({ payCodeUrl: "weixin://pay", orderLoading: false })
})

test("no order is created if the exchange rate can't be loaded", async () => {
  useWalletStore.setState({ ormiCoinRate: null })
  // Without a rate, `startBuy` asks for it before it creates an order. When that fails, the
  // purchase ends with an error and `createOrder` isn't requested.
  wallet().startBuy()
  await (await nextRequest("CNY_TO_ORMICOIN")).fail("offline")
  expect(host.waiting()).toEqual([])
  expect(wallet()).toMatchObject({ orderError: "创建订单失败", orderLoading: false })
})

test("an order whose response arrives after the dialog was closed is ignored", async () => {
  wallet().startBuy()
  const { respond } = await nextRequest("/ai/order/createOrder")
  // The order number hasn't arrived yet, so the late response must not bring the purchase back.
  wallet().closeDialog()
  await respond(order)
  expect(wallet()).toMatchObject({ orderNo: null, payCodeUrl: null, dialogOpen: false })
})

test("a payment counts even if the dialog is closed before it is confirmed", async () => {
  failChats("insufficient_quota")
  wallet().startBuy()
  await (await nextRequest("/ai/order/createOrder")).respond(order)
  // Here the order number is already known when the dialog closes, so its status is still
  // requested. Once it is paid, the balance is reloaded.
  wallet().closeDialog()
  await (await nextRequest("getOrderByOrderNo?orderNo=N1")).respond(body({ data: { orderStatus: "1" } }))
  await (await nextRequest("/ai/vip/balance")).respond(body({ data: "1000" }))
  expect(wallet()).toMatchObject({ balance: 1000, orderResult: { type: "paid" } })
  // The lockout is cleared before the gateway restarts.
  expect(gatewayCalls).toEqual(["unlock lumarix-ai", "restart wallet_recharge_refresh"])
  expect([useChatStore.getState().runError, getSession().error]).toEqual([null, null])
})

test("a rising balance clears out-of-credit errors, the first loaded balance doesn't", async () => {
  failChats("insufficient_quota")
  // The first balance has nothing to be compared with, so it can't count as a rise.
  await loadBalance(5)
  expect(getSession().error).not.toBeNull()
  // An unreadable balance leaves the 5 in place, so the 10 that follows counts as a rise. Unlike a
  // confirmed payment, a rise only unlocks the provider and doesn't restart the gateway.
  await loadBalance("no number")
  expect(wallet()).toMatchObject({ balance: 5, hasLoadedBalance: true, balanceLoading: false })
  await loadBalance(10)
  expect([useChatStore.getState().runError, getSession().error]).toEqual([null, null])
  expect(gatewayCalls).toEqual(["unlock lumarix-ai"])
})

test("a rising balance leaves other errors and running replies alone", async () => {
  failChats("The disk is on fire")
  await loadBalance(5)
  await loadBalance(10)
  expect(getSession().error).toBe("The disk is on fire")
  expect(useChatStore.getState()).toMatchObject({
    runError: "The disk is on fire",
    sessions: [{ hasActiveRun: true }],
  })
})

test("a balance that arrives after the sign-out is discarded", async () => {
  wallet().refreshBalance()
  const { respond } = await nextRequest("/ai/vip/balance")
  // Signing out resets the wallet while the request is in flight. The 99 must not end up in the
  // state of whoever signs in next.
  usePlatformApiKeyStore.setState({ saved: false, info: null })
  await respond(body({ data: 99 }))
  expect(wallet()).toMatchObject({
    balance: 0,
    hasLoadedBalance: false,
    balanceLoading: false,
    dialogOpen: false,
  })
})
