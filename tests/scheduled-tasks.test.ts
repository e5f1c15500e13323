import { mkdtempSync, readFileSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { TestControl } from "../gateway/testing/control/test-control.ts"
import { ask } from "./ask.ts"
import { callHost } from "./call-host.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-tasks-"))
const controlFile = join(home, "control.json")
const minuteMs = 60_000

let application: RunningApplication
let page: Page

const defaultTurns: TestControl["turns"] = [
  [{ tool: { name: "exec", input: { command: "echo 3 orders" } } }, { text: "All quiet, 3 orders." }],
]
const control = (options: TestControl) =>
  writeFileSync(controlFile, JSON.stringify({ turns: defaultTurns, ...options }))

beforeAll(async () => {
  control({})
  application = await startApplication(home, { BRANTLIX_TEST_CONTROL: controlFile })
  page = application.page
  await callHost(page, "gateway", "start")
})
afterAll(() => application?.quit())

const soon = <T>(read: () => Promise<T> | T) => expect.poll(read, { timeout: 30_000 })
const dialog = () => page.getByTestId("cron-task-dialog")
const card = (name: string) => page.locator("[data-testid^=cron-job-card-]").filter({ hasText: name }).first()
const button = (name: string) => dialog().getByRole("button", { name })
const toast = (text: string) => page.locator("[data-sonner-toast]").getByText(text).first()

test("a task set to every minute runs on time, and a toast shows its result", async () => {
  await page.getByTestId("sidebar-nav-agents").click()
  await page.getByTestId("agents-add-button").click()
  await page.keyboard.type("Research")
  await page.keyboard.press("Enter")
  await toast("Agent created").waitFor()
  await page.getByTestId("sidebar-nav-cron").click()
  await page.getByTestId("cron-new-task-button").click()
  await dialog().getByLabel("Task Name").fill("Orders")
  await dialog().getByLabel("Message / Prompt").fill("How many orders are there?")
  await dialog().getByLabel("Agent").click()
  await page.getByRole("option", { name: "Research" }).click()
  await dialog().getByRole("radio", { name: "Every minute" }).click()
  await button("Create Task").click()
  await toast("Task created").waitFor()

  control({ clockOffsetMs: 2 * minuteMs })
  await toast("All quiet, 3 orders.").waitFor()
  await soon(() => card("Orders").innerText()).toMatch(/Last: .*\s+Next: .*\s+Research/)
})

test("a task's chat contains every result, and replies to the user there don't count as one", async () => {
  await page.evaluate("globalThis.results = 0; desktopBridge.ipc.on('chat:cron-result', () => results++)")
  await card("Orders").getByRole("switch").click()
  await toast("Task paused").waitFor()
  for (const _ of ["second", "third"]) {
    const before = Number(await page.evaluate("results"))
    await card("Orders").hover()
    await card("Orders").getByRole("button", { name: "Run Now" }).click()
    await soon(() => page.evaluate("results")).toBeGreaterThan(before)
  }

  await page.getByTestId("session-history").getByText("Cron: Orders").click()
  const replies = page.getByTestId("acp-assistant-message")
  await soon(() => replies.getByText("All quiet, 3 orders.").count()).toBeGreaterThanOrEqual(3)
  expect(await page.getByTestId("acp-tool-call-card").count()).toBeGreaterThanOrEqual(3)
  const results = await page.evaluate("results")
  control({ clockOffsetMs: 2 * minuteMs, turns: [[{ text: "You're welcome." }]] })
  await ask(page, "thanks")
  await replies.getByText("You're welcome.").waitFor()
  await page.getByRole("button", { name: "Stop" }).waitFor({ state: "hidden" })
  expect(await page.evaluate("results")).toBe(results)
})

test("renaming a task doesn't change its schedule", async () => {
  const schedules = [
    { kind: "every", everyMs: 2 * 60 * minuteMs, anchorMs: 1000 },
    { kind: "at", at: "2090-01-14T18:00:00Z" },
    { kind: "cron", expr: "0 9 * * *", tz: "Asia/Tokyo" },
  ]
  const payload = { kind: "agentTurn", message: "Look" }
  for (const schedule of schedules) {
    const params = { name: `Old ${schedule.kind}`, schedule, payload }
    await callHost(page, "gateway", "rpc", { method: "cron.add", params })
  }
  await page.getByTestId("sidebar-nav-cron").click()
  for (const { kind } of schedules) {
    await card(`Old ${kind}`).click()
    await dialog().getByLabel("Task Name").fill(`New ${kind}`)
    await button("Save Changes").click()
    await card(`New ${kind}`).waitFor()
    await dialog().waitFor({ state: "detached" })
  }
  const { jobs } = JSON.parse(readFileSync(join(home, ".brantlix/cron/cron.json"), "utf8"))
  const stored = jobs.flatMap(({ name, schedule }: { name: string; schedule: object }) =>
    name.startsWith("New") ? [schedule] : [],
  )
  expect(stored).toEqual(schedules)
})

test("a task that is saved slowly doesn't change the dialog opened meanwhile", async () => {
  control({ methods: { "cron.add": { delayMs: 1000 } } })
  const begin = async (name: string) => {
    await page.getByTestId("cron-new-task-button").click()
    await dialog().getByLabel("Task Name").fill(name)
  }
  await begin("Late")
  await dialog().getByLabel("Message / Prompt").fill("Look")
  await button("Create Task").click()
  await button("Cancel").click()
  await dialog().waitFor({ state: "detached" })
  await begin("Next")
  await card("Late").waitFor()
  await toast("Task created").waitFor()
  expect(await dialog().getByLabel("Task Name").inputValue()).toBe("Next")
  await button("Cancel").click()
  await dialog().waitFor({ state: "detached" })
  control({})
})

test("an invalid schedule shows the gateway's error; a stopped gateway leaves the tasks readable", async () => {
  await page.getByTestId("cron-new-task-button").click()
  await dialog().getByLabel("Task Name").fill("Never")
  await dialog().getByLabel("Message / Prompt").fill("Look")
  await button("Use custom cron").click()
  await page.keyboard.type("61 * * * *")
  await page.keyboard.press("Enter")
  await toast('"61 * * * *" is no schedule').waitFor()
  const typed = dialog()
    .getByRole("textbox")
    .evaluateAll(all => all.map(field => (field as HTMLInputElement).value))
  expect(await typed).toEqual(["Never", "Look", "61 * * * *"])
  await button("Cancel").click()
  await dialog().waitFor({ state: "detached" })

  await callHost(page, "gateway", "stop")
  await page.getByText("Gateway is not running.").waitFor()
  expect(await card("Orders").isVisible()).toBe(true)
  expect(await card("Orders").getByRole("switch").isDisabled()).toBe(true)
  expect(await page.getByTestId("cron-new-task-button").isDisabled()).toBe(true)

  // After a reload, the page can't know whether there are tasks.
  await page.reload()
  await page.getByTestId("sidebar-nav-cron").click()
  await page.getByText("Gateway is not running.").waitFor()
  expect(await page.getByText("No scheduled tasks").count()).toBe(0)
})
