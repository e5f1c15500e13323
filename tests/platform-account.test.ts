/** The account on the LumarixAI platform: which models answer, and where its secrets may be seen. */

import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { DesktopBridge } from "../common/bridge.ts"
import type { PlatformRequest } from "../common/host/apiKey.ts"
import { hostEventChannels } from "../common/ipc-channels.ts"
import { completion } from "../gateway/testing/provider.ts"
import type { ReceivedRequest } from "../gateway/testing/services/http-service.ts"
import { startPlatform } from "../gateway/testing/services/platform.ts"
import { ask, lastReply, sendMessage } from "./ask.ts"
import { callHost } from "./call-host.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

declare const desktopBridge: DesktopBridge

const apiKey = "lmx-marked-0123456789abcdef"
const password = "marked-password"
const platform = await startPlatform({ apiKey, password })
const { messageCode, person } = platform

let application: RunningApplication
let page: Page

async function start(home?: string) {
  application = await startApplication(home, platform.env)
  page = application.page
}
beforeAll(() => start())
afterAll(async () => {
  await application?.quit()
  platform.close()
})

const responses: string[] = []
const callAndRecord: typeof callHost = async (...request) => {
  const response = await callHost(...request)
  responses.push(JSON.stringify(response))
  return response
}

/** Sends all requests that come before there is a key. A refusal repeats the refused values. */
async function signInEveryWay() {
  // biome-ignore lint/suspicious/noExplicitAny: the test takes what it needs out of the platform's responses
  const post = async (path: string, body?: object): Promise<any> => {
    const request: PlatformRequest = { path, body, method: body ? "POST" : "GET" }
    const response = await callHost(page, "apiKey", "publicAuth", request)
    // Only these responses give the page the key.
    const { apiKey: _, data, ...rest } = response.body as Record<string, unknown>
    responses.push(JSON.stringify(rest))
    return { ...rest, ...(data as object) }
  }
  const repeat = ({ path, body }: ReceivedRequest) => ({ code: 500, msg: `${path} ${Object.values(body)}` })
  const { uuid } = await post("/sendPhoneMessage", { phone: person.phone })
  const state = (await post("/ai/auth/weixin/website/loginConfig")).state
  const ways = {
    "/login": { username: person.userName, password, code: "marked-captcha", uuid },
    "/phoneLogin": { phone: person.phone, code: messageCode, uuid },
    "/ai/user/registerByPhone": { phone: person.phone, code: messageCode, uuid },
    "/ai/auth/weixin/website/bindPhone": { authTicket: `ticket-${state}`, code: messageCode, uuid },
  }
  for (const [path, body] of Object.entries(ways)) {
    await post(path, body)
    platform.respondWith(path, repeat)
    expect((await post(path, body)).msg).toContain("***")
  }
  platform.confirmWechat("bound")
  expect(await post(`/ai/auth/weixin/website/loginResult?state=${state}`)).toMatchObject({ code: 200 })
}

test("after a sign-in the platform's model replies, and no secret is in logs, events or the page", async () => {
  await page.evaluate(
    channels => {
      const heard: string[] = []
      Object.assign(window, { heard })
      for (const channel of channels) {
        desktopBridge.ipc.on(channel, (...sent) => void heard.push(JSON.stringify(sent)))
      }
    },
    Object.values(hostEventChannels).flatMap(group => Object.values(group)),
  )
  await signInEveryWay()
  expect(await callAndRecord(page, "apiKey", "validate", { apiKey: "lmx-marked-wrong" })).toMatchObject({
    success: false,
  })
  expect(await callAndRecord(page, "apiKey", "acceptLogin", { apiKey })).toMatchObject({ success: true })
  // In the meantime, a user would click through the next pages.
  await expect.poll(application.log).toContain("result=applied")
  await ask(page, "Who are you?")
  await expect.poll(() => lastReply(page)).toContain("Hello from LumarixAI.")
  expect(platform.provider.requests.at(-1)!.body.model).toBe("lumarix-large")
  platform.provider.play({ status: 401, message: `There is no key ${apiKey}.` })
  await sendMessage(page, "And now?")
  await page.getByText("There is no key").first().waitFor()

  await callAndRecord(page, "apiKey", "value", { verify: true })
  expect(await callAndRecord(page, "apiKey", "proxy", { path: "/getInfo" })).toMatchObject({ success: true })
  await callAndRecord(page, "providers", "accounts")
  await callAndRecord(page, "providers", "getAccountApiKey", { accountId: "lumarix-ai" })
  await callAndRecord(page, "skills", "configs")
  const places = {
    responses: responses.join("\n"),
    events: await page.evaluate(() => (window as unknown as { heard: string[] }).heard.join("\n")),
    log: application.log(),
    trace: JSON.stringify(await callHost(page, "diagnostics", "acpTrace")),
    page: await page.innerText("body"),
  }
  expect(places.events).toContain("Hello from")
  expect(places.trace).toContain("acp")
  const secrets = [apiKey, "lmx-marked-wrong", password, "marked-captcha", messageCode, "ticket-"]
  for (const [place, text] of Object.entries(places)) {
    expect([place, secrets.filter(secret => text.includes(secret))]).toEqual([place, []])
  }
})

test("the start doesn't wait for the platform, and the user is still signed in", async () => {
  platform.provider.play({ events: [...completion.text("Back again."), completion.end()] })
  for (const path of ["/getInfo", "/system/dict/data/type/sys_openai_chat_model"])
    platform.respondWith(path, "wait")
  // The platform's key has just been rejected.
  await callHost(page, "providers", "clearAuthLockouts", { providerId: "lumarix-ai" })
  await application.end()
  await start(application.home)
  // The previous chat is open again.
  await page.getByText("There is no key").first().waitFor()
  await ask(page, "Are you there?")
  await expect.poll(() => lastReply(page)).toContain("Back again.")
  expect(await callHost(page, "apiKey", "status")).toMatchObject({ saved: true })

  // By now, the page has loaded the old models.
  platform.catalog.push({ dictValue: "lumarix-new", dictLabel: "Lumarix New", status: "0" })
  for (const path of ["/getInfo", "/system/dict/data/type/sys_openai_chat_model"])
    platform.respondWith(path, "obey")
  const accounts = async () => JSON.stringify(await callHost(page, "providers", "accounts"))
  await expect.poll(accounts).toContain("lumarix-new")
  await page.getByTitle("Choose model").click()
  await page.getByText("Lumarix New").waitFor()
  await page.keyboard.press("Escape")
})

test("a video that the platform has generated can be played", async () => {
  await page.getByTestId("sidebar-nav-models").click()
  await page.getByText("All", { exact: true }).first().click()
  await page
    .getByRole("button", { name: /^Video / })
    .first()
    .click()
  const film = page.getByRole("dialog").locator("video")
  await expect
    .poll(() => film.evaluate(player => (player as HTMLVideoElement).currentTime))
    .toBeGreaterThan(0)
  await page.keyboard.press("Escape")
  await page.goBack()
})

test("signing out deletes the API key everywhere, and the built-in agent replies", async () => {
  const gatewayEnvironment = async () => {
    const { pid } = await callHost(page, "gateway", "status")
    return pid ? readFileSync(`/proc/${pid}/environ`, "utf8") : apiKey
  }
  expect(await gatewayEnvironment()).toContain(apiKey)
  expect(await callHost(page, "apiKey", "clear")).toEqual({ success: true })
  await expect.poll(gatewayEnvironment, { timeout: 30_000 }).not.toContain(apiKey)
  await ask(page, "Anybody?")
  await expect.poll(() => lastReply(page)).toContain("Settings → AI Providers")
  const files = readdirSync(application.home, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => join(entry.parentPath, entry.name))
  expect(files.filter(path => readFileSync(path).includes(apiKey))).toEqual([])
})
