import { readFileSync } from "node:fs"
import type { Page } from "playwright-core"
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest"
import { inProject } from "../../scripts/project.ts"
import { openAsNewUser, openPage } from "./open-page.ts"

let opened: Awaited<ReturnType<typeof openPage>> | undefined
let page: Page

beforeAll(async () => {
  opened = await openPage("/?account=out#/api-key")
})
afterAll(() => opened?.close())
beforeEach(async () => {
  page = await openAsNewUser(opened!.page)
  await page.getByTestId("auth-username-input").waitFor()
})
afterEach(() => page.context().close())

/** Makes the platform respond to a path with `body`, immediately or after `release()`. `sent` contains the requests. */
const respondWith = (path: string, body: object, when: "at once" | "later" = "at once") =>
  page.evaluate(
    `{
      const { hostInvoke } = tessro
      globalThis.sent ??= []
      tessro.hostInvoke = async request => {
        if (request.payload?.path?.split("?")[0] !== "${path}") return hostInvoke(request)
        sent.push(request.payload.body)
        if (${when === "later"}) await new Promise(resolve => { globalThis.release = () => resolve() })
        return { id: request.id, ok: true, data: { success: true, status: 200, body: ${JSON.stringify(body)} } }
      }
    }`,
  )
const sent = () => page.evaluate("sent")
const press = (key: string) => page.keyboard.press(key)

test("without a platform URL, no sign-in is offered", async () => {
  await page.goto(new URL("/?account=none#/api-key", page.url()).href)
  await page.getByTestId("main-layout").waitFor()
  expect(await page.getByTestId("sidebar-sign-in").count()).toBe(0)
})

test("Enter moves through the fields and signs in once, but is ignored during text composition", async () => {
  await respondWith("/login", { code: 200, apiKey: "key" }, "later")
  await page.getByTestId("auth-username-input").fill("anna ")
  const composing = { key: "Enter", isComposing: true, bubbles: true, cancelable: true }
  await page.getByTestId("auth-username-input").dispatchEvent("keydown", composing)
  expect(await page.locator("input:focus").getAttribute("data-testid")).toBe("auth-username-input")
  await press("Enter")
  await page.keyboard.type("secret")
  await press("Enter")
  await page.keyboard.type("7")
  await press("Enter")
  await press("Enter")
  await page.getByTestId("auth-primary-button").click({ force: true })
  await page.evaluate("release()")
  await page.getByTestId("main-layout").waitFor()
  const uuid = expect.any(String)
  expect(await sent()).toEqual([{ username: "anna", password: "secret", code: "7", uuid }])
})

test("signing in needs no captcha if the platform has disabled it", async () => {
  await respondWith("/captchaImage", { code: 200, captchaEnabled: false, uuid: "u" })
  await respondWith("/login", { code: 200, data: { apiKey: "key" } })
  await page.getByRole("button", { name: "刷新图形验证码" }).click()
  await page.getByText("刷新验证码").waitFor()
  await page.getByTestId("auth-username-input").fill("anna")
  await page.getByTestId("auth-password-input").fill("secret")
  await press("Enter")
  await press("Enter")
  await page.getByTestId("main-layout").waitFor()
})

test("the error of a key that can't be stored is shown until another sign-in method is chosen", async () => {
  await page.evaluate(`{
    const { hostInvoke } = tessro
    tessro.hostInvoke = async request =>
      request.action === "acceptLogin"
        ? { id: request.id, ok: true, data: { success: false, error: "The disk is full" } }
        : hostInvoke(request)
  }`)
  await page.getByTestId("login-method-phone").click()
  await page.getByTestId("auth-phone-input").fill("13800138000")
  await page.getByTestId("auth-phone-code-input").fill("123456")
  await press("Enter")
  const reason = page.getByRole("main").getByText("The disk is full")
  await reason.waitFor()
  await page.getByTestId("login-method-account").click()
  await reason.waitFor({ state: "detached" })
})

test("leaving the page during a sign-in cancels it", async () => {
  await respondWith("/phoneLogin", { code: 200, apiKey: "key" }, "later")
  await page.getByTestId("login-method-phone").click()
  await page.getByTestId("auth-phone-input").fill("12800138000")
  await page.getByTestId("auth-phone-code-input").fill("123456")
  await press("Enter")
  await page.getByRole("textbox", { name: "手机号", description: "手机号格式不正确" }).waitFor()
  await page.getByTestId("auth-phone-input").fill("13800138000")
  await page.getByTestId("auth-primary-button").click()
  await page.getByRole("button", { name: "Back" }).click()
  await page.getByTestId("sidebar-sign-in").waitFor()
  await page.evaluate("release()")
  await page.waitForTimeout(300)
  expect(await page.getByTestId("sidebar-sign-in").count()).toBe(1)
})

/** A fake of WeChat's script, with a frame that loads slowly. */
const wechatScript = `window.WxLogin = function ({ id, state }) {
  const frame = document.createElement("iframe")
  frame.src = "https://wechat.example/code"
  document.getElementById(id).replaceChildren(frame)
}`

test("a WeChat code that loads slowly isn't replaced, and a missing phone number is asked for", async () => {
  const frame = readFileSync(inProject("resources/wechat-login.html"), "utf8")
  await page.route("https://tessro-wechat.localhost/", route =>
    route.fulfill({ contentType: "text/html", body: frame }),
  )
  await page.route("https://wechat.example/login.js", route =>
    route.fulfill({ contentType: "text/javascript", body: wechatScript }),
  )
  await page.route("https://wechat.example/code", async route => {
    await new Promise(resolve => setTimeout(resolve, 1000))
    await route.fulfill({ contentType: "text/html", body: "Scan me" })
  })
  await respondWith("/ai/auth/weixin/website/loginResult", { code: 601 })
  await page.getByTestId("login-method-wechat").click()
  const panel = page.getByTestId("wechat-login-panel")
  const code = panel.frameLocator("iframe").frameLocator("iframe").getByText("Scan me")
  await code.waitFor()
  // The result is requested immediately, and again after the slow load.
  await expect.poll(async () => ((await sent()) as unknown[]).length).toBeGreaterThan(1)
  expect(await code.count()).toBe(1)

  const wechatUser = { status: "PHONE_BIND_REQUIRED", authTicket: "ticket", nickName: "Anna" }
  await respondWith("/ai/auth/weixin/website/loginResult", { code: 601, data: wechatUser })
  await respondWith("/ai/auth/weixin/website/bindPhone", { code: 200, apiKey: "key" })
  await page.getByRole("heading", { name: "绑定手机号" }).waitFor()
  await page.getByTestId("auth-phone-input").fill("13800138000")
  await page.getByTestId("auth-send-code-button").click()
  await page.getByText("120秒后重试").waitFor()
  await page.getByTestId("auth-phone-code-input").fill("123456")
  await press("Enter")
  await page.getByTestId("main-layout").waitFor()
  expect(((await sent()) as object[]).at(-1)).toMatchObject({ authTicket: "ticket", accountName: "Anna" })
})
