import type { Locator } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { callHost } from "./call-host.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

let application: RunningApplication
let sidebar: Locator
let gatewayState: Locator
const consoleErrors: string[] = []

beforeAll(async () => {
  application = await startApplication()
  const { page } = application
  page.on("console", message => {
    if (["error", "warning"].includes(message.type())) consoleErrors.push(message.text())
  })
  page.on("pageerror", error => consoleErrors.push(String(error)))
  // Counts from the new page's first frame on, without what the old page reports at its end.
  page.once("framenavigated", () => consoleErrors.splice(0))
  await page.reload()
  sidebar = page.getByTestId("sidebar")
  gatewayState = page.getByTestId("gateway-state")
})
afterAll(() => application?.quit())

const askGateway = (action: "start" | "stop") => callHost(application.page, "gateway", action)

const openSettings = () => sidebar.getByTestId("sidebar-nav-settings").click()

test("the page causes no layout shifts and no console errors while the gateway starts", async () => {
  const { page } = application
  await sidebar.waitFor()
  await askGateway("start")
  await page.getByText("gateway connected").waitFor()
  // The banner has to disappear, too.
  await expect
    .poll(() => page.getByTestId("sidebar-gateway-restarting").boundingBox())
    .toMatchObject({ height: 0 })

  const shifts = await page.evaluate(`new Promise(resolve => {
    const observer = new PerformanceObserver(list => resolve(list.getEntries().map(entry => entry.toJSON())))
    observer.observe({ type: "layout-shift", buffered: true })
    setTimeout(() => resolve([]), 200)
  })`)
  expect(shifts).toEqual([])
  expect(consoleErrors).toEqual([])
})

test("the sidebar lists the pages, and leads to the settings and back to the chat", async () => {
  const { page } = application
  const names = ["Agents", "Channels", "Skills", "Knowledge", "Cron Tasks", "Usage Records", "Settings"]
  expect(await sidebar.getByRole("link").allTextContents()).toEqual(names)
  await openSettings()
  await page.getByTestId("settings-page").waitFor()
  await sidebar.getByTestId("sidebar-new-chat").click()
  await page.getByTestId("settings-page").waitFor({ state: "detached" })
  expect(new URL(page.url()).hash).toBe("#/")
})

test("the settings page shows the gateway's state, and Restart starts a stopped gateway", async () => {
  await openSettings()
  const state = () => gatewayState.textContent()
  await expect.poll(state).toBe("running")
  await askGateway("stop")
  await expect.poll(state).toBe("stopped")
  await application.page.getByRole("button", { name: "Restart" }).click()
  await expect.poll(state, { timeout: 20_000 }).toBe("running")
})

test("language and theme change immediately, and apply from the first frame after a reload", async () => {
  const { page } = application
  await openSettings()
  await page.getByText("Русский").click()
  await page.getByRole("radio").nth(1).click()
  const look = "[document.documentElement.className, document.documentElement.lang]"
  await expect.poll(() => page.evaluate(look)).toEqual(["dark", "ru"])
  await page.addInitScript(`requestAnimationFrame(() => { globalThis.firstFrame = ${look} })`)
  await page.reload()
  await page.getByTestId("settings-page").waitFor()
  expect(await page.evaluate("firstFrame")).toEqual(["dark", "ru"])
})

test("a page whose code can't be loaded shows an error, with a button that reloads it", async () => {
  const { page } = application
  // Only in this browser, since other tests use the same files in parallel.
  const browser = await page.context().newCDPSession(page)
  await browser.send("Network.enable")
  await browser.send("Network.setBlockedURLs", { urls: ["*/settings-page-*.js"] })
  await page.reload()
  await page.getByText("Something went wrong").waitFor()
  await browser.detach()
  await page.keyboard.press("Tab")
  await page.keyboard.press("Enter")
  await page.getByTestId("settings-page").waitFor()
  await expect.poll(() => gatewayState.textContent()).toBe("running")
})
