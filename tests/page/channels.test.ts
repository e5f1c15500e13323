import type { Page } from "playwright-core"
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from "vitest"
import { openPage } from "./open-page.ts"

let page: Page
let close: (() => Promise<void>) | undefined

beforeAll(async () => {
  ;({ page, close } = await openPage("/#/channels"))
})
afterAll(() => close?.())
beforeEach(async () => {
  await page.reload()
  await messenger("Telegram").waitFor()
})

const messenger = (name: string) => page.getByRole("article", { name })
const account = (name: string) => page.getByRole("listitem").filter({ hasText: name })
const button = (name: string) => page.getByRole("button", { name })
const dialog = () => page.getByRole("dialog")

test("a rejected token can be corrected in the dialog, and the messenger then connects", async () => {
  await page.getByRole("button", { name: /^QQ Bot/ }).click()
  await page.keyboard.type("1")
  await dialog().getByLabel("Client Secret").fill("bad")
  await button("Save & Connect").click()
  await dialog().getByText("Invalid bot token").waitFor()
  await dialog().getByLabel("Client Secret").fill("good")
  await page.keyboard.press("Enter")
  await messenger("QQ Bot").getByText("Connected").waitFor()
  await dialog().waitFor({ state: "detached" })
})

test("changing an account's token doesn't change its agent", async () => {
  await account("Paper bot").getByRole("button", { name: "Edit" }).click()
  await dialog().getByLabel("Bot Token").fill("1:new")
  await dialog().getByLabel("Allowed User IDs").fill("42")
  await button("Update & Reconnect").click()
  await dialog().waitFor({ state: "detached" })
  const saved = messenger("Telegram").getByRole("listitem").filter({ hasText: "research" })
  expect(await saved.getByRole("combobox").textContent()).toBe("Research")
})

test("an account's chat follows the agent that is chosen for the account", async () => {
  const chat = page.getByTestId("session-history").locator("li").filter({ hasText: "WeChat" })
  const choose = async (agent: string) => {
    await messenger("WeChat").getByRole("combobox").click()
    await page.getByRole("option", { name: agent }).click()
  }
  await choose("Research")
  await expect.poll(() => chat.allTextContents()).toEqual(["WeChatResearch"])
  await choose("Tessro")
  await expect.poll(() => chat.allTextContents()).toEqual(["WeChatTessro"])
  await choose("Unassigned")
  await expect.poll(() => chat.count()).toBe(0)
})

test("an account whose agent was deleted is shown as unassigned", async () => {
  const address = page.url()
  onTestFinished(async () => void (await page.goto(address)))
  await page.goto(new URL("/?agents=1#/channels", address).href)
  await expect.poll(() => account("Paper bot").getByRole("combobox").textContent()).toBe("Unassigned")
})

test("an invalid ID for a new account shows its problem in the dialog", async () => {
  await messenger("Telegram").getByRole("button", { name: "Add Account" }).click()
  await dialog().getByLabel("Bot Token").fill("1:good")
  await dialog().getByLabel("Allowed User IDs").fill("42")
  const id = dialog().getByLabel("Account ID")
  const problems = { research: "already exists", "Two words": "must use lowercase" }
  for (const [name, problem] of Object.entries(problems)) {
    await id.fill(name)
    await page.keyboard.press("Enter")
    await dialog().getByRole("alert").getByText(problem).waitFor()
  }
})

test("a messenger is offered again when its last account is deleted", async () => {
  await account("home").getByRole("button", { name: "Delete Account" }).click()
  await page.getByTestId("confirm-dialog-confirm-button").click()
  await messenger("Feishu").waitFor({ state: "detached" })
  await page.getByRole("button", { name: /^Feishu/ }).waitFor()
})

test("the QR code of a login is shown, and the messenger connects once the phone is linked", async () => {
  await page.getByRole("button", { name: /^WhatsApp/ }).click()
  await button("Generate QR Code").click()
  await page.getByRole("img", { name: "Scan this QR code with WhatsApp" }).waitFor()
  await page.evaluate(`sendHostEvent("channel:whatsapp-success", { accountId: "default" })`)
  await messenger("WhatsApp").getByText("Connected").waitFor()
})

test("messengers are shown as connecting while the gateway reconnects", async () => {
  const sendGatewayStatus = (status: object) =>
    page.evaluate(`sendHostEvent("gateway:status-changed", ${JSON.stringify({ port: 1, ...status })})`)
  await sendGatewayStatus({ state: "reconnecting" })
  await messenger("Telegram").getByText("Connecting").waitFor()
  await sendGatewayStatus({ state: "running", pid: 2 })
  await messenger("Telegram").getByText("Connected").waitFor()
})
