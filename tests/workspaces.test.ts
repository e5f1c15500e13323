/** The folders in which chats work, also after the user's home has moved. */

import { existsSync, mkdirSync, mkdtempSync, renameSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { startTelegram } from "../gateway/testing/services/telegram.ts"
import { ask, lastReply } from "./ask.ts"
import { callHost } from "./call-host.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

const homes = mkdtempSync(join(tmpdir(), "tessro-workspaces-"))
const before = join(homes, "anna")
const after = join(homes, "bob")
const control = join(homes, "control.json")
const telegram = await startTelegram()
let application: RunningApplication
let page: Page

async function start(home: string) {
  application = await startApplication(home, { ...telegram.env, BRANTLIX_TEST_CONTROL: control })
  page = application.page
  await callHost(page, "gateway", "start")
}

beforeAll(async () => {
  const note = { tool: { name: "write", input: { path: "note.txt", content: "x" } } }
  writeFileSync(control, JSON.stringify({ turns: [[note, { text: "Noted." }]] }))
  mkdirSync(before)
  await start(before)
})
afterAll(async () => {
  await application?.quit()
  telegram.close()
})

const composer = () => page.getByTestId("chat-composer")
const history = () => page.getByTestId("session-history")
const userMessage = (text: string) => page.getByTestId("acp-user-message").getByText(text, { exact: true })

async function askAndWait(text: string) {
  await ask(page, text)
  await userMessage(text).waitFor()
  await expect.poll(() => lastReply(page)).toContain("Noted.")
}

test("a new chat works in its agent's folder until the user chooses another", async () => {
  await callHost(page, "agents", "create", { name: "Research" })
  await page.reload()
  await askAndWait("By the main agent")
  await page.getByRole("button", { name: "Choose agent" }).click()
  await page.getByRole("menuitemcheckbox", { name: /Research/ }).click()
  await askAndWait("By the researcher")
  await page.getByTestId("sidebar-new-chat").click()
  await composer().getByText("workspace-research").waitFor()
  await askAndWait("By the researcher, too")
  expect(existsSync(join(before, ".brantlix/workspace-research/note.txt"))).toBe(true)

  const folder = join(before, "projects")
  mkdirSync(folder)
  await callHost(page, "settings", "set", { key: "chatWorkspacePath", value: folder })
  await page.reload()
  await history().getByText("By the researcher, too").click()
  await page.getByTestId("sidebar-new-chat").click()
  await askAndWait("In a folder of mine")
  expect(existsSync(join(folder, "note.txt"))).toBe(true)

  await page.getByTestId("sidebar-new-chat").click()
  await composer().getByRole("button", { name: "projects" }).click()
  await page.getByRole("menuitemcheckbox", { name: "workspace-research" }).click()
  await composer().getByText("workspace-research").waitFor()
  const { chatWorkspacePath } = await callHost(page, "settings", "getAll")
  expect(chatWorkspacePath).toBe("~/.brantlix/workspace")
})

test("after the home is moved, all chats are readable, and those in agents' folders continue", async () => {
  const config = { botToken: "1:good", allowedUsers: "42" }
  await callHost(page, "channels", "saveConfig", { channelType: "telegram", accountId: "default", config })
  telegram.sendToBot("42", "From the phone")
  await expect.poll(() => telegram.sentByBot().length).toBe(1)
  // Opening the chat in the window stores its folder.
  await history().getByText("From the phone").click()
  await userMessage("From the phone").waitFor()
  await application.end()
  renameSync(before, after)
  const [folder, away] = [join(after, "projects"), join(after, "away")]
  renameSync(folder, away)
  await start(after)

  for (const title of [
    "By the main agent",
    "By the researcher",
    "By the researcher, too",
    "From the phone",
  ]) {
    await history().getByText(title, { exact: true }).click()
    await userMessage(title).waitFor()
    await askAndWait(`${title}, again`)
  }
  telegram.sendToBot("42", "Still there?")
  await expect.poll(telegram.sentByBot).toEqual(Array(2).fill({ to: "42", text: "Noted." }))

  await history().getByText("In a folder of mine").click()
  await userMessage("In a folder of mine").waitFor()
  await page.getByTestId("workspace-unavailable-banner").waitFor()
  expect(await page.getByTestId("chat-composer-input").isDisabled()).toBe(true)
  renameSync(away, folder)
  await page.evaluate("dispatchEvent(new Event('focus'))")
  await askAndWait("In a folder that is back")
})
