import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { callHost } from "./call-host.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-dreams-"))
const controlFile = join(home, "control.json")
const workspace = join(home, ".brantlix/workspace")
const dayMs = 24 * 60 * 60_000

let application: RunningApplication
let page: Page

function write(file: string, text: string) {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, text)
}
const dateOf = (daysAgo: number) => new Date(Date.now() - daysAgo * dayMs).toLocaleDateString("sv-SE")
const note = (daysAgo: number, text: string) =>
  write(join(workspace, "memory", `${dateOf(daysAgo)}.md`), `- ${text}\n`)

beforeAll(async () => {
  write(controlFile, "{}")
  write(
    join(home, "bin/xdg-open"),
    `#!/bin/sh\necho "$@" > ${home}/opened; cat "$\{1#file://}" >> ${home}/opened\n`,
  )
  chmodSync(join(home, "bin/xdg-open"), 0o755)
  write(join(home, ".config/tessro/settings.json"), JSON.stringify({ devModeUnlocked: true }))
  const PATH = `${home}/bin:${process.env.PATH}`
  application = await startApplication(home, { BRANTLIX_TEST_CONTROL: controlFile, PATH })
  page = application.page
  await callHost(page, "gateway", "start")
  await page.getByTestId("sidebar-nav-dreams").click()
})
afterAll(() => application?.quit())

const section = (name: string) => page.getByRole("region", { name }).innerText()
const diary = () => section("Dream Diary")
const grounded = async () =>
  Number(/Grounded signals\s+(\d+)/.exec(await page.locator("dl").innerText())?.[1])
const message = (text: string) => page.getByTestId("dreams-action-message").getByText(text).waitFor()

async function maintain(action: string) {
  await page.getByTestId(`dreams-action-${action}`).click()
  if (action !== "backfill") await page.getByTestId("confirm-dialog-confirm-button").click()
}

test("once a night has passed, the dream diary contains the day's notes", async () => {
  note(0, "Anna likes tea")
  await page.getByTestId("dreams-enable").click()
  await message("Dreams started.")
  await expect.poll(() => section("Dream Phases")).not.toContain("Disabled")
  write(controlFile, JSON.stringify({ clockOffsetMs: dayMs }))
  const refreshed = async () => {
    await page.getByTestId("dreams-refresh").click()
    return diary()
  }
  await expect.poll(refreshed).toContain("Anna likes tea")
})

test("each maintenance action on the dreams reports its result, and the page shows it", async () => {
  note(5, "The printer is new")
  await maintain("backfill")
  await message("Backfilled 1 dream diary entries.")
  await expect.poll(diary).toContain("The printer is new")
  expect(await grounded()).toBe(1)

  await maintain("reset-grounded")
  await message("Cleared 1 replayed short-term entries.")
  await expect.poll(grounded).toBe(0)

  await maintain("repair")
  await message("Dream cache repair completed.")
  await expect.poll(grounded).toBe(1)

  await maintain("reset-diary")
  await message("Removed 1 backfilled dream diary entries.")
  await expect.poll(diary).not.toContain("The printer is new")

  const own = "---\n\n*Sunday*\n\nI flew.\n\n"
  const file = join(workspace, "DREAMS.md")
  writeFileSync(
    file,
    readFileSync(file, "utf8").replace("<!-- brantlix:dreaming:diary:end", `${own}${own}$&`),
  )
  await maintain("dedupe")
  await message("Removed 1 duplicate dream entries and kept 2.")
  await expect.poll(async () => (await diary()).split("I flew.").length).toBe(2)
})

test("the gateway's token is neither in process arguments nor in the file that opens its page", async () => {
  const { token } = await callHost(page, "gateway", "controlUi")
  const { pid } = await callHost(page, "gateway", "status")
  expect(readFileSync(`/proc/${pid}/cmdline`, "utf8")).not.toContain("token")

  await page.getByTestId("dreams-open-full-ui").click()
  const opened = () => (existsSync(`${home}/opened`) ? readFileSync(`${home}/opened`, "utf8") : "")
  await expect.poll(opened).toContain("/dreaming#token=")
  expect(opened().split("\n")[0]).toBe(`file://${home}/tessro-opens-gateway.html`)

  // A program that takes the gateway's port gets no token from the open page, only a key that opens this page.
  expect(opened()).not.toContain(token)
  const [, origin, key] = /url=(.+)\/dreaming#token=(\w+)/.exec(opened())!
  const headers = { Authorization: `Bearer ${key}` }
  const content = await fetch(`${origin}/content/dreaming`, { headers })
  expect(await content.text()).toContain("I flew.")
})
