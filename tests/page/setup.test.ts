import type { Page } from "playwright-core"
import { afterAll, afterEach, beforeAll, expect, test } from "vitest"
import type { GatewayStatus } from "../../common/gateway-status.ts"
import { openPage } from "./open-page.ts"

let opened: Awaited<ReturnType<typeof openPage>> | undefined
let page: Page

beforeAll(async () => {
  opened = await openPage("/")
})
afterAll(() => opened?.close())
afterEach(() => page.context().close())

/** Opens the page as a new user sees it, with a clock that the test controls. */
async function start(address: string): Promise<void> {
  const context = await opened!.page.context().browser()!.newContext()
  page = await context.newPage()
  await page.clock.install()
  await page.goto(new URL(address, opened!.page.url()).href)
}

const next = () => page.getByTestId("setup-next-button")
const step = (id: string) => page.getByTestId(`setup-${id}-step`)
const gateway = () => page.getByTestId("setup-runtime-gateway")
async function goToInstallation() {
  await next().click()
  // A second click on the old step is ignored.
  await step("runtime").waitFor()
  await next().click()
  await step("installing").waitFor()
}
const seconds = (count: number) => page.clock.runFor(count * 1000)

test("every URL leads to the wizard until it is skipped, and again after a sign-in", async () => {
  await start("/?e2eSkipSetup=0&account=out#/settings")
  await step("welcome").waitFor()
  await next().click()
  await step("runtime").waitFor()
  // The menu's shortcuts send these events.
  await page.evaluate(`sendHostEvent("navigate", "/skills"); sendHostEvent("new-chat")`)
  await page.getByRole("button", { name: "Back" }).click()
  await page.getByTestId("setup-skip-button").click()
  await page.getByTestId("chat-page").waitFor()
  await page.reload()
  await page.getByTestId("chat-page").waitFor()

  await page.getByTestId("sidebar-sign-in").click()
  await page.getByTestId("auth-username-input").fill("anna")
  await page.getByTestId("auth-password-input").fill("secret")
  await page.getByTestId("auth-captcha-input").fill("7")
  await page.keyboard.press("Enter")
  await step("welcome").waitFor()
  await page.getByTestId("setup-skip-button").click()
  await page.getByTestId("chat-page").waitFor()
  await page.goBack()
  await page.getByTestId("main-layout").waitFor()
})

test("the wizard stays on the screen until the chat page is rendered", async () => {
  await start("/#/setup")
  await page.evaluate(`new MutationObserver(() => {
    const isThere = id => document.querySelector("[data-testid=" + id + "]") !== null
    if (!isThere("setup-page") && !isThere("chat-page")) globalThis.wasEmpty = true
  }).observe(document.body, { childList: true, subtree: true })`)
  await page.getByTestId("setup-skip-button").click()
  await page.getByTestId("chat-page").waitFor()
  expect(await page.evaluate("globalThis.wasEmpty ?? false")).toBe(false)
})

test("an incomplete gateway package blocks the wizard until a re-check finds it complete", async () => {
  await start("/?package=missing#/setup")
  await next().click()
  await page.getByTestId("setup-runtime-brantlix").getByRole("button", { name: "..." }).hover()
  await page
    .getByRole("tooltip")
    .filter({ hasText: "/opt/tessro/node_modules/brantlix/brantlix.mjs" })
    .waitFor()
  await page.getByRole("alert").waitFor()
  expect(await next().isDisabled()).toBe(true)
  await page.evaluate(`{
    const { hostInvoke } = tessro
    tessro.hostInvoke = async request => {
      const response = await hostInvoke(request)
      return request.module === "brantlix" ? { ...response, data: { ...response.data, entryExists: true } } : response
    }
  }`)
  await page.getByRole("button", { name: "Re-check" }).click()
  await page.getByRole("alert").waitFor({ state: "detached" })
  await expect.poll(() => next().isEnabled()).toBe(true)
})

test("a stopped gateway can be started from the wizard, even after the startup timeout", async () => {
  await start("/?gateway=stopped#/setup")
  await next().click()
  const startButton = gateway().getByRole("button", { name: "Start Gateway" })
  await startButton.waitFor()
  expect(await next().isDisabled()).toBe(true)
  await seconds(600)
  await gateway().getByText("Gateway startup timed out").waitFor()
  await startButton.click()
  await gateway().getByText("Starting...").waitFor()
  await seconds(1)
  await gateway().getByText("Running on port 18789").waitFor()
  await expect.poll(() => next().isEnabled()).toBe(true)
})

/** Sends the page a status of the gateway. */
const sendGatewayStatus = (status: Partial<GatewayStatus>) =>
  page.evaluate(`sendHostEvent("gateway:status-changed", ${JSON.stringify({ port: 18789, ...status })})`)

test("the gateway's error can be read in full, a long one in a tooltip", async () => {
  await start("/#/setup")
  await next().click()
  await gateway().getByText("Running").waitFor()
  await sendGatewayStatus({ state: "error", error: "x".repeat(30) })
  await gateway().getByText("x".repeat(30), { exact: true }).waitFor()
  await sendGatewayStatus({ state: "error", error: `${"x".repeat(30)}, said the gateway` })
  await gateway().getByRole("button", { name: "Start Gateway" }).focus()
  await page.keyboard.press("Tab")
  await page.getByRole("tooltip").filter({ hasText: "said the gateway" }).waitFor()
  await sendGatewayStatus({ state: "error", startupErrorCode: "windows-process-init" })
  await gateway()
    .getByText(/exit code unknown.*restart Windows if it persists/)
    .waitFor()
})

test("a skipped installation doesn't advance the wizard after the user has returned to it", async () => {
  await start("/#/setup")
  await goToInstallation()
  await seconds(1.5)
  await step("installing").getByText("100%").waitFor()
  await seconds(1)
  await page.getByRole("button", { name: "Skip this step" }).click()
  await page.getByRole("button", { name: "Back" }).click()
  await step("installing").getByText("10%").waitFor()
  await seconds(1)
  expect(await step("installing").count()).toBe(1)
  await seconds(0.5)
  await step("installing").getByText("100%").waitFor()
  await seconds(1.8)
  await step("complete").getByText("OpenCode, Python Environment").waitFor()
  await next().dblclick()
  // Fails if there are two of them.
  await page.locator("[data-sonner-toast]", { hasText: "Setup Complete!" }).waitFor()
  await page.getByTestId("chat-page").waitFor()
})

test("a failed installation says why, and can be skipped", async () => {
  await start("/?python=failing#/setup")
  await goToInstallation()
  await seconds(1.5)
  await page.getByRole("alert").getByText("Chats work without it").waitFor()
  expect(await step("installing").getByText("Failed", { exact: true }).count()).toBe(1)
  await page.getByRole("button", { name: "Skip this step" }).click()
  await step("complete").getByText("OpenCode, Code Assist, File Tools, Terminal").waitFor()
})
