import { statSync } from "node:fs"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { startWeChat } from "../../../../../gateway/testing/services/wechat.ts"
import { withConfigLock } from "../../../../gateway/config/config-lock.ts"
import { temporaryHome } from "../../../../testing/temporary-home.ts"
import { readQr } from "../testing/read-qr.ts"
import { createWechatLogins } from "./wechat-logins.ts"

const home = temporaryHome()
let service: Awaited<ReturnType<typeof startWeChat>>
let events: [step: string, payload: unknown][]
const prepare = vi.fn(async () => {})
const saveAccount = vi.fn(async () => {})

beforeEach(async () => {
  service = await startWeChat()
  vi.stubEnv("TESSRO_WECHAT_URL", service.env.TESSRO_WECHAT_URL)
  events = []
  prepare.mockClear()
  saveAccount.mockClear()
})
afterEach(() => service.close())

const makeLogins = () =>
  createWechatLogins({
    notifyPage: (step, payload) => void events.push([step, payload]),
    prepare,
    saveAccount,
    pauseMs: 1,
  })

const steps = () => events.map(([step]) => step)
const codesShown = () =>
  events.flatMap(([step, payload]) => (step === "qr" ? [readQr((payload as { qr: string }).qr)] : []))

test("a confirmed login stores the bot's account for the gateway", async () => {
  home.write(".brantlix/brantlix.json", {
    channels: { "brantlix-weixin": { routeTag: 7, accounts: { work: { routeTag: " mine " } } } },
  })
  await makeLogins().start("work", "research")
  expect(codesShown()).toEqual(service.codes())
  service.happens("scaned")
  service.happens("confirmed")
  await expect.poll(steps).toEqual(["qr", "success"])
  expect(events[1]?.[1]).toEqual({
    accountId: "a1b2-im-bot",
    rawAccountId: service.bot.ilink_bot_id,
    message: "WeChat connected successfully.",
  })
  expect(saveAccount.mock.calls).toEqual([["a1b2-im-bot", "research"]])
  expect(home.readJson(".brantlix/brantlix-weixin/accounts.json")).toEqual(["a1b2-im-bot"])
  const file = ".brantlix/brantlix-weixin/accounts/a1b2-im-bot.json"
  expect(home.readJson(file)).toEqual({
    token: service.bot.bot_token,
    baseUrl: service.env.TESSRO_WECHAT_URL,
    userId: service.bot.ilink_user_id,
    savedAt: expect.any(String),
  })
  expect(statSync(home.path(file)).mode & 0o777).toBe(0o600)
  expect(service.tags()).toEqual(["mine", "7", "7"])
})

test("the configuration stays locked until both the login and its channel are saved", async () => {
  const order: string[] = []
  const mayEnd = Promise.withResolvers<void>()
  saveAccount.mockImplementationOnce(async () => {
    await mayEnd.promise
    order.push("saved")
  })
  await makeLogins().start()
  service.happens("confirmed")
  await expect.poll(() => saveAccount).toHaveBeenCalled()
  const cleaned = withConfigLock(async () => order.push("cleaned up"))
  await new Promise(setImmediate)
  mayEnd.resolve()
  await cleaned
  expect(order).toEqual(["saved", "cleaned up"])
})

test("an expired QR code is replaced, but only twice", async () => {
  await makeLogins().start()
  for (let count = 0; count < 3; count++) service.happens("expired")
  await expect.poll(steps).toEqual(["qr", "qr", "qr", "error"])
  expect(codesShown()).toEqual(service.codes())
  expect(events[3]?.[1]).toMatch("The QR code expired too many times.")
})

test("a login continues after a poll has timed out", async () => {
  const { timeout } = AbortSignal
  vi.spyOn(AbortSignal, "timeout").mockImplementationOnce(() => timeout(1))
  await makeLogins().start()
  await expect.poll(() => service.tags()).toHaveLength(3)
  service.happens("confirmed")
  await expect.poll(steps).toEqual(["qr", "success"])
})

test("a login that was replaced or cancelled emits no more events", async () => {
  const logins = makeLogins()
  const first = logins.start()
  const second = logins.start()
  await Promise.all([first, second])
  expect(steps()).toEqual(["qr"])
  logins.cancel()
  service.happens("confirmed")

  await logins.start("other")
  service.happens("confirmed")
  await expect.poll(steps).toEqual(["qr", "qr", "success"])
  expect(saveAccount).toHaveBeenCalledOnce()
})

test("a login that can't start or continue reports the reason", async () => {
  await makeLogins().start()
  service.close()
  await expect.poll(steps).toEqual(["qr", "error"])
  prepare.mockClear()
  vi.stubEnv("TESSRO_WECHAT_URL", "")
  await expect(makeLogins().start()).rejects.toThrow("WeChat can't be connected in this version of Tessro.")
  expect(prepare).not.toHaveBeenCalled()
})
