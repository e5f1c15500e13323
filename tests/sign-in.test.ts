/** The ways to sign in to the platform, and that its models answer then. */

import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { startPlatform } from "../gateway/testing/services/platform.ts"
import { ask, lastReply } from "./ask.ts"
import { callHost } from "./call-host.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

let application: RunningApplication
let page: Page
const platform = await startPlatform()

beforeAll(async () => {
  application = await startApplication(undefined, platform.env)
  page = application.page
})
afterAll(async () => {
  await application?.quit()
  platform.close()
})

const openSignIn = () => page.getByTestId("sidebar-sign-in").click()
const captchaImage = () => page.getByRole("img", { name: "验证码" })
const gatewayPid = async () => (await callHost(page, "gateway", "status")).pid

test("a wrong password shows an error and a new captcha; the right one leads to a platform reply", async () => {
  await openSignIn()
  await page.getByTestId("auth-username-input").fill(platform.person.userName)
  await page.getByTestId("auth-password-input").fill("wrong-password")
  await captchaImage().waitFor()
  await page.getByTestId("auth-captcha-input").fill(platform.captchaAnswer)
  platform.respondWith("/captchaImage", "wait")
  await page.keyboard.press("Enter")
  await page.getByRole("alert").getByText("用户不存在/密码错误").waitFor()
  await expect.poll(() => platform.timesAsked("/captchaImage")).toBe(2)
  // The old captcha can't be used again.
  await captchaImage().waitFor({ state: "detached" })
  platform.respondWith("/captchaImage", "obey")
  await captchaImage().waitFor()
  // The focus is in the field that is empty now.
  await page.locator("[data-testid=auth-captcha-input]:focus").fill(platform.captchaAnswer)
  await page.getByTestId("auth-password-input").fill(platform.person.password)
  await expect.poll(gatewayPid).toBeTruthy()
  const pid = await gatewayPid()
  await page.getByTestId("auth-primary-button").click()
  await page.getByTestId("main-layout").waitFor()
  // The gateway restarts with the platform's models.
  await expect.poll(gatewayPid).not.toBe(pid)
  await ask(page, "Hello")
  await expect.poll(() => lastReply(page)).toBe("Hello from LumarixAI.")
})

async function signOut() {
  expect(await callHost(page, "apiKey", "clear")).toEqual({ success: true })
  await page.reload()
  await openSignIn()
}

test("the user can sign in with a code from a text message", async () => {
  await signOut()
  await page.getByTestId("login-method-phone").click()
  await page.getByTestId("auth-phone-input").fill(platform.person.phone)
  await page.getByTestId("auth-send-code-button").click()
  await page.getByTestId("auth-phone-code-input").fill(platform.messageCode)
  await page.keyboard.press("Enter")
  await page.getByTestId("main-layout").waitFor()
})

test("the user can sign in with WeChat, whose script can't access the page", async () => {
  await signOut()
  await page.getByTestId("login-method-wechat").click()
  const code = page.getByTestId("wechat-login-panel").frameLocator("iframe")
  await code.frameLocator("iframe").getByText("This stands for WeChat's code.").waitFor()
  const reached = await code.locator("body").evaluate(() => {
    const attempts = [
      () => parent.document,
      () => top!.document,
      () => (parent as never as { tessro: unknown }).tessro,
    ]
    return attempts.map(attempt => {
      try {
        return String(attempt())
      } catch (error) {
        return (error as Error).name
      }
    })
  })
  expect(reached).toEqual(Array(3).fill("SecurityError"))
  platform.confirmWechat("bound")
  await page.getByTestId("main-layout").waitFor()
})
