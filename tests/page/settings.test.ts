import type { Page } from "playwright-core"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { openPage } from "./open-page.ts"

let page: Page
let close: (() => Promise<void>) | undefined

beforeAll(async () => {
  ;({ page, close } = await openPage("/#/settings"))
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"])
})
afterAll(() => close?.())
beforeEach(async () => {
  await page.evaluate("localStorage.clear()")
  await page.reload()
  await devMode().click()
  await developer().waitFor()
})

const devMode = () => page.getByTestId("settings-dev-mode-switch")
const developer = () => page.getByTestId("settings-developer-section")
const button = (name: string) => developer().getByRole("button", { name, exact: true })
const toast = (text: string) => page.locator("[data-sonner-toast]").getByText(text, { exact: true })
const clipboard = () => page.evaluate<string>("navigator.clipboard.readText()")

/** Makes the main process respond to an action with these fields, or with an error. */
const respond = (action: string, given: object | string) =>
  page.evaluate(`{
    const { hostInvoke } = tessro
    const given = ${JSON.stringify(given)}
    tessro.hostInvoke = async request => {
      if (request.action !== "${action}") return hostInvoke(request)
      if (typeof given === "object") return { id: request.id, ok: true, data: given }
      return { id: request.id, ok: false, error: { code: "INTERNAL", message: given } }
    }
  }`)

const doctorRun = {
  success: true,
  exitCode: 0,
  stdout: "\n all well \n",
  stderr: "",
  command: "c",
  cwd: "/d",
  durationMs: 1.4,
}

const failedRun = { ...doctorRun, success: false }

test.each([
  ["Run Doctor", "Healthy", "Brantlix doctor completed", doctorRun],
  ["Run Doctor Fix", "Fixed", "Brantlix doctor fix completed", doctorRun],
  ["Run Doctor", "Issues Found", "Brantlix doctor reported issues", failedRun],
  ["Run Doctor Fix", "Fix Failed", "Too late", { ...failedRun, error: "Too late" }],
  ["Run Doctor", "Issues Found", "Request timed out. Please retry.", "It timed out"],
])(`%s ends with "%s" and the toast "%s"`, async (name, outcome, message, given) => {
  await respond("brantlixDoctor", given)
  await button(name).click()
  await toast(message).waitFor()
  await developer().getByText(outcome, { exact: true }).waitFor()
  await developer().getByRole("button", { name: "Copy" }).last().click()
  await toast("Doctor output copied").waitFor()
  const [command, cwd, exitCode, , , , stdout, , , stderr] = (await clipboard()).split("\n")
  expect([command, cwd, exitCode, stdout, stderr]).toEqual(
    typeof given === "string"
      ? ["command: brantlix doctor", "cwd: ", "exitCode: null", "(empty)", "(empty)"]
      : ["command: c", "cwd: /d", "exitCode: 0", "all well", "(empty)"],
  )
})

test("10 MiB of doctor output survive hiding the section; the end is shown, and all is copied", async () => {
  await button("Run Doctor Fix").click()
  const output = developer().getByRole("region", { name: "Stdout" })
  await output.waitFor()
  await devMode().click()
  await developer().waitFor({ state: "detached" })
  await devMode().click()
  const shown = (await output.textContent())!
  expect([shown.length, shown.endsWith("last line")]).toEqual([20_001, true])
  await developer().getByRole("button", { name: "Copy" }).last().click()
  await toast("Doctor output copied").waitFor()
  const copied = await clipboard()
  expect([copied.length > 10_000_000, copied.includes("first line")]).toEqual([true, true])
})

test("an outdated response doesn't replace the newer CLI command", async () => {
  await page.evaluate(`{
    const { hostInvoke } = tessro
    let loads = 0
    tessro.hostInvoke = async request => {
      if (request.action !== "getCliCommand") return hostInvoke(request)
      const command = "command " + ++loads
      if (loads === 1) await new Promise(resolve => { globalThis.answerFirst = resolve })
      return { id: request.id, ok: true, data: { success: true, command } }
    }
  }`)
  await devMode().click()
  await devMode().click()
  const field = developer().getByRole("textbox", { name: "Brantlix CLI" })
  await expect.poll(() => field.inputValue()).toBe("command 2")
  await page.evaluate("answerFirst()")
  await page.evaluate("new Promise(resolve => setTimeout(resolve, 50))")
  expect(await field.inputValue()).toBe("command 2")
})

test("a Python folder that can't be deleted is reported as an error", async () => {
  await respond("resetPython", { success: true, removed: false, path: "/home", error: "That is your home" })
  await page.getByTestId("settings-developer-reset-uv-python-button").click()
  await page.getByTestId("confirm-dialog-confirm-button").click()
  await toast("Reset failed: That is your home").waitFor()
})

test("a URL can lead to a section, which stays in view when one above it grows", async () => {
  await page.setViewportSize({ width: 960, height: 600 })
  await page.goto(page.url().replace(/#.*/, "#/settings/about"))
  await page.reload()
  await page.getByText(/^Version \d/).waitFor()
  const isInView = `document.getElementById("settings-about").getBoundingClientRect().bottom <= innerHeight`
  await expect.poll(() => page.evaluate(isInView)).toBe(true)
  await page.evaluate(
    `sendHostEvent("update:status-changed", { status: "available", info: { version: "9.9.9" } })`,
  )
  await page.getByText("Version 9.9.9", { exact: true }).waitFor()
  await page.evaluate("new Promise(drawn => requestAnimationFrame(() => requestAnimationFrame(drawn)))")
  expect(await page.evaluate(isInView)).toBe(true)
})

test("a saved proxy is shown as the main process has normalised it, and a rejected one as typed", async () => {
  const save = page.getByTestId("settings-proxy-save-button")
  const server = page.getByLabel("Proxy Server", { exact: true })
  const toggleProxy = () => page.getByTestId("settings-proxy-toggle").click()
  await toggleProxy()
  expect(await save.isEnabled()).toBe(true)
  await toggleProxy()
  expect(await save.isEnabled()).toBe(false)

  await toggleProxy()
  await server.fill(" ftp://somewhere ")
  await respond("setMany", "Invalid proxy URL")
  await save.click()
  await toast("Failed to save proxy settings: Configuration is invalid. Please review settings.").waitFor()
  expect(await server.inputValue()).toBe(" ftp://somewhere ")

  await server.fill("127.0.0.1:7890")
  const settings = { proxyEnabled: true, proxyServer: "http://127.0.0.1:7890" }
  await respond("setMany", { success: true, settings })
  await save.click()
  await toast("Proxy settings saved").waitFor()
  expect(await server.inputValue()).toBe(settings.proxyServer)
  expect(await save.isEnabled()).toBe(false)
})

test("a provider can be made the default; deleting it asks first, and names the agents that use it", async () => {
  await respond("accounts", [{ id: "openai", vendorId: "openai", label: "OpenAI", model: "gpt-5.5" }])
  // Each visit of the page requests the accounts again. It ends when the other page is there.
  await page.getByTestId("sidebar-nav-agents").click()
  await page.getByTestId("settings-page").waitFor({ state: "detached" })
  await page.getByTestId("sidebar-nav-settings").click()
  const account = page.getByRole("listitem", { name: "OpenAI" })
  await account.getByRole("button", { name: "Set as default" }).click()
  await account.getByText("Default", { exact: true }).waitFor()
  await account.getByRole("button", { name: "Delete provider" }).click()
  await page.getByText('Delete "OpenAI"? Agents that will need another model: Research.').waitFor()
})

test("a key that is rejected without a reason shows only the general error", async () => {
  await respond("validateKey", { valid: false, authFailure: true, error: "Invalid API key" })
  await page.getByRole("button", { name: "Add Your First Provider" }).click()
  await page.getByRole("button", { name: "Anthropic" }).click()
  await page.getByLabel("API Key", { exact: true }).fill("sk-wrong")
  await page.getByRole("button", { name: "Validate" }).click()
  await page.getByRole("alert").getByText("Invalid API key", { exact: true }).waitFor()
})

test("an error in a collapsed advanced setting expands the section and focuses the field", async () => {
  await page.getByRole("button", { name: "Add Your First Provider" }).click()
  await page.getByRole("button", { name: "Anthropic" }).click()
  const advanced = page.getByRole("button", { name: "Advanced" })
  await advanced.click()
  const address = page.getByLabel("Base URL")
  await address.fill("relay.example/v1")
  await advanced.click()
  await address.waitFor({ state: "detached" })
  await page.getByLabel("API Key", { exact: true }).press("Enter")
  await page.getByText("Enter an address that begins with http:// or https://").waitFor()
  await expect.poll(() => address.evaluate(field => field === document.activeElement)).toBe(true)
  await address.pressSequentially("x")
  await address.fill("https://relay.example/v1")
  expect(await address.isVisible()).toBe(true)
})

test("a failed update shows its reason in an alert", async () => {
  const failed = { status: "error", error: "The server can't be reached" }
  await page.evaluate(`sendHostEvent("update:status-changed", ${JSON.stringify(failed)})`)
  const box = page.getByTestId("updates-card").getByRole("alert")
  expect(await box.innerText()).toMatch(/Error Details:\s+The server can't be reached/)
})

test("a toast doesn't cover the composer", async () => {
  // This toast stays. Most others would be gone before a busy machine has opened the chat.
  await page.evaluate('sendHostEvent("key-ring", "closed")')
  await page.getByTestId("sidebar-new-chat").click()
  const composer = (await page.getByTestId("chat-composer").boundingBox())!
  const bottom = async () => {
    const { y, height } = (await page.locator("[data-sonner-toast]").boundingBox())!
    return y + height
  }
  await expect.poll(bottom).toBeLessThan(composer.y)
})
