/** A bot that answers from the first minute on, with a fake of Telegram's service. */

import { mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { startTelegram } from "../gateway/testing/services/telegram.ts"
import { callHost } from "./call-host.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-channels-"))
const controlFile = join(home, "control.json")
const telegram = await startTelegram()
let application: RunningApplication
let page: Page

beforeAll(async () => {
  writeFileSync(controlFile, JSON.stringify({ turns: [[{ text: "Three orders came in." }]] }))
  application = await startApplication(home, { ...telegram.env, BRANTLIX_TEST_CONTROL: controlFile })
  page = application.page
  await callHost(page, "gateway", "start")
})
afterAll(async () => {
  await application?.quit()
  telegram.close()
})

const messenger = () => page.getByRole("article", { name: "Telegram" })
const field = (name: string) => page.getByRole("dialog").getByLabel(name)

test("a Telegram bot connects once its valid token is saved, and replies to messages", async () => {
  await page.getByTestId("sidebar-nav-channels").click()
  await page.getByRole("button", { name: /^Telegram/ }).click()
  await field("Bot Token").fill("1:wrong")
  await field("Allowed User IDs").fill("42")
  await page.keyboard.press("Enter")
  await page.getByRole("dialog").getByText("Unauthorized").waitFor()
  expect((await callHost(page, "channels", "configured")).channels).toEqual([])
  await field("Bot Token").fill("1:good")
  await page.getByRole("button", { name: "Save & Connect" }).click()
  await messenger().getByText("Connected", { exact: true }).waitFor({ timeout: 60_000 })

  telegram.sendToBot("42", "How many orders are there?")
  await expect.poll(telegram.sentByBot).toEqual([{ to: "42", text: "Three orders came in." }])
  const { targets } = await callHost(page, "channels", "targets", { channelType: "telegram" })
  expect(targets).toMatchObject([{ value: "42", kind: "user" }])
})

test("the bot's conversation can be read as a chat in the window", async () => {
  await page.getByTestId("session-history").getByText("How many orders are there?").click()
  await page.getByTestId("acp-user-message").getByText("How many orders are there?").waitFor()
  await page.getByTestId("acp-assistant-message").getByText("Three orders came in.").waitFor()
})

test("a scheduled task can send its result to somebody who has written to the bot", async () => {
  await page.getByTestId("sidebar-nav-cron").click()
  await page.getByTestId("cron-new-task-button").click()
  await field("Task Name").fill("Orders")
  await field("Message / Prompt").fill("How many orders are there now?")
  await page.getByRole("radio", { name: /^External channel/ }).click()
  await field("Recipient / Target").click()
  await page.getByRole("option", { name: "User 42 (42)" }).click()
  await page.getByRole("button", { name: "Create Task" }).click()
  await page.getByTestId(/^cron-job-card-title/).hover()
  await page.getByRole("button", { name: "Run Now" }).click()
  await expect.poll(() => telegram.sentByBot().length, { timeout: 30_000 }).toBe(2)
  expect(telegram.sentByBot()[1]).toEqual({ to: "42", text: "Three orders came in." })
})
