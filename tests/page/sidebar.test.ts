import type { Locator, Page } from "playwright-core"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { openPage } from "./open-page.ts"

let page: Page
let close: (() => Promise<void>) | undefined
let rows: Locator

beforeAll(async () => {
  ;({ page, close } = await openPage("/#/settings"))
})
afterAll(() => close?.())

beforeEach(async () => {
  await page.reload()
  rows = page.locator("li[data-entry] > button")
  await rows.nth(3).waitFor()
})

const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}
const focused = () => page.evaluate(() => document.activeElement?.getAttribute("data-testid"))
const idOf = (element: Locator) => element.getAttribute("data-testid")

test("the history is one stop for the Tab key, and the arrow keys go through it", async () => {
  await page.getByTestId("sidebar-nav-settings").focus()
  await press("Tab", "Home", "ArrowDown", "ArrowDown")
  expect(await focused()).toBe(await idOf(rows.first()))
  await press("Tab", "Tab", "Tab")
  expect(await focused()).toBe("sidebar-recharge-button")
  await press("Shift+Tab", "Shift+Tab", "Shift+Tab")
  expect(await focused()).toBe(await idOf(rows.first()))
})

test("a name is saved by Enter or by going elsewhere, and dropped by Escape or the cancel button", async () => {
  const row = rows.nth(1)
  const id = await idOf(row)
  const title = await row.textContent()
  const rename = async (name: string) => {
    await row.focus()
    await press("Tab", "Enter")
    await page.keyboard.type(name)
  }
  await rename("Dropped")
  await press("Escape")
  expect(await focused()).toBe(id)
  await rename("Dropped")
  await press("Tab", "Tab", "Enter")
  expect(await focused()).toBe(id)
  expect(await row.textContent()).toBe(title)

  await rename(" First name ")
  await press("Enter")
  await expect.poll(focused).toBe(id)
  expect(await row.locator("span").first().textContent()).toBe("First name")
  await rename("Second name")
  await page.getByRole("heading", { name: "Settings" }).click()
  await expect.poll(() => row.locator("span").first().textContent()).toBe("Second name")
})

test("a chat that moves to another heading keeps the focus, and what is being typed as its name", async () => {
  const row = page.getByTestId("session-bucket-withinWeek").first().locator("li > button").first()
  const id = (await idOf(row))!
  const bucket = () =>
    page.getByTestId(id).evaluate(element => element.closest("div[data-testid]")?.getAttribute("data-testid"))
  const answer = () => {
    const event = { type: "assistant.delta", runId: "1", sessionKey: id.replace("sidebar-session-", "") }
    return page.evaluate(`sendHostEvent("chat:runtime-event", ${JSON.stringify(event)})`)
  }
  await row.focus()
  await press("Tab", "Enter")
  await page.keyboard.type("Half a ")
  await answer()
  // The list is updated with a delay.
  await page.waitForTimeout(2200)
  await page.keyboard.type("name")
  await press("Enter")
  await expect.poll(bucket, { timeout: 10_000 }).toBe("session-bucket-today")
  expect(await page.getByTestId(id).locator("span").first().textContent()).toBe("Half a name")
  expect(await focused()).toBe(id)
})

test("a name is typed to its end when its chat turns out to be in another folder", async () => {
  const [renamed, other] = [(await idOf(rows.nth(1)))!, (await idOf(rows.nth(2)))!]
  await page.getByTestId(renamed).dblclick()
  await page.keyboard.type("Half a ")
  await page.evaluate(`{
    const { hostInvoke } = tessro
    tessro.hostInvoke = async request => {
      const answer = await hostInvoke(request)
      for (const session of answer.data?.sessions ?? []) session.workspacePath = "/home/anna/elsewhere"
      return answer
    }
    const event = { type: "run.ended", runId: "1", sessionKey: "agent:main:unknown", status: "completed" }
    sendHostEvent("chat:runtime-event", event)
  }`)
  const elsewhere = page.locator("section", { hasText: "elsewhere" })
  await elsewhere.getByTestId(other).waitFor()
  await page.keyboard.type("name")
  await press("Enter")
  const title = () => elsewhere.getByTestId(renamed).locator("span").first().textContent()
  await expect.poll(title).toBe("Half a name")
})

test("a name that takes its time to be saved leaves the next field alone", async () => {
  await page.evaluate(`{
    const { hostInvoke } = tessro
    const saved = new Promise(resolve => { globalThis.save = resolve })
    tessro.hostInvoke = async request => (request.action === "rename" && (await saved), hostInvoke(request))
  }`)
  // `rows` doesn't find a row that is being renamed.
  const first = page.getByTestId((await idOf(rows.nth(1)))!)
  const second = page.getByTestId((await idOf(rows.nth(2)))!)
  const title = (row: Locator) => row.locator("span").first().textContent()
  await first.dblclick()
  await page.keyboard.type("First")
  await press("Enter")
  await second.dblclick()
  await page.keyboard.type("Sec")
  await page.evaluate("save()")
  await expect.poll(() => title(first)).toBe("First")
  await page.keyboard.type("ond")
  await press("Enter")
  await expect.poll(() => title(second)).toBe("Second")
})

test("the list goes on when the chat that is being renamed vanishes", async () => {
  const keyOf = async (row: Locator) => (await idOf(row))!.replace("sidebar-session-", "")
  const tell = (event: object) =>
    page.evaluate(`sendHostEvent("chat:runtime-event", ${JSON.stringify(event)})`)
  const list = page.getByTestId("session-bucket-withinWeek").first().locator("li > button")
  const [vanishing, other] = [await keyOf(list.first()), await keyOf(rows.last())]
  await list.first().dblclick()
  const id = JSON.stringify(vanishing)
  await page.evaluate(
    `tessro.hostInvoke({ id: "1", module: "sessions", action: "delete", payload: { id: ${id} } })`,
  )
  await tell({ type: "run.ended", runId: "1", sessionKey: "agent:main:elsewhere", status: "completed" })
  await page.getByRole("textbox", { name: "Session title" }).waitFor({ state: "detached" })
  const row = page.getByTestId("session-bucket-today").getByTestId(`sidebar-session-${other}`)
  // Sent repeatedly, as by a running reply: a list that was requested before still has the old time.
  const hasMoved = async () => {
    await tell({ type: "assistant.delta", runId: "2", sessionKey: other })
    return row.isVisible()
  }
  await expect.poll(hasMoved).toBe(true)
})

test("a name is typed to its end when the gateway comes back", async () => {
  const gateway = (state: string) =>
    page.evaluate(`sendHostEvent("gateway:status-changed", { state: "${state}", port: 18789 })`)
  await page.getByTestId("sidebar-new-chat").click()
  await gateway("starting")
  await expect.poll(() => page.getByTestId("chat-composer-input").isDisabled()).toBe(true)
  await page.getByTestId("sidebar-new-chat").click()
  const row = page.getByTestId((await idOf(rows.nth(1)))!)
  await row.dblclick()
  await page.keyboard.type("Half a ")
  await gateway("running")
  await expect.poll(() => page.getByTestId("chat-composer-input").isDisabled()).toBe(false)
  await page.keyboard.type("name")
  await press("Enter")
  await expect.poll(() => row.locator("span").first().textContent()).toBe("Half a name")
  await page.getByTestId("sidebar-nav-settings").click()
})

test("a chat that waits for an answer has a mark, also in a folded list and for a page that is loaded anew", async () => {
  const marks = page.getByRole("img", { name: "Waits for your answer" })
  const id = (await idOf(rows.nth(1)))!
  const tell = (event: object) =>
    page.evaluate(
      `sendHostEvent("chat:runtime-event", ${JSON.stringify({ runId: "1", sessionKey: id.replace("sidebar-session-", ""), ...event })})`,
    )
  const question = { type: "approval.updated", itemId: "2" }
  await tell({ ...question, status: "pending" })
  await page.getByTestId(id).getByRole("img").waitFor()
  await page
    .getByTestId(/^workspace-session-group-toggle/)
    .first()
    .click()
  expect(await marks.count()).toBe(1)
  await tell({ ...question, status: "approved" })
  await marks.waitFor({ state: "detached" })
  await tell({ ...question, status: "pending" })
  await marks.waitFor()
  await page.getByTestId("sidebar-collapse-toggle").click()
  await page.reload()
  await marks.waitFor()
  await tell({ type: "run.ended", status: "aborted" })
  await marks.waitFor({ state: "detached" })
  await page.getByTestId("sidebar-collapse-toggle").click()
})

test("after a deletion the focus is on the next row, after the last one on New Chat", async () => {
  const deleteRow = async (row: Locator) => {
    await row.focus()
    await press("Tab", "Tab", "Enter")
    await page.getByRole("button", { name: "Delete", exact: true }).last().press("Enter")
    await page.getByRole("dialog").waitFor({ state: "detached" })
  }
  const next = await idOf(rows.nth(2))
  await deleteRow(rows.nth(1))
  expect(await focused()).toBe(next)
  await deleteRow(rows.last())
  expect(await focused()).toBe("sidebar-new-chat")
})

test("a workspace whose folder is gone can be removed with its chats", async () => {
  const group = page.getByTestId(/^workspace-session-group-[^-]*gone$/)
  await group.getByText("Unavailable").waitFor()
  await group.getByRole("button", { name: "Delete unavailable workspace gone" }).click()
  await page.getByText("all 10 sessions").waitFor()
  await page.getByRole("button", { name: "Delete workspace and sessions" }).click()
  await group.waitFor({ state: "detached" })
  expect(await page.getByText("Unavailable").count()).toBe(0)
})

test("the width follows the pointer and the keys within its limits, and a collapsed sidebar has no handle", async () => {
  const handle = page.getByTestId("sidebar-resize-handle")
  const width = () => handle.getAttribute("aria-valuenow")
  await handle.focus()
  await press("Home", "ArrowLeft")
  expect(await width()).toBe("220")
  await press("ArrowRight")
  expect(await width()).toBe("236")

  await handle.hover()
  await page.mouse.down()
  await page.mouse.move(300, 200)
  expect(await width()).toBe("300")
  await page.mouse.move(900, 200)
  await page.mouse.up()
  await page.mouse.move(250, 200)
  expect(await width()).toBe("420")

  const toggle = page.getByTestId("sidebar-collapse-toggle")
  await toggle.press("Enter")
  expect(await handle.count()).toBe(0)
  expect(await page.getByTestId("session-history").isVisible()).toBe(false)
  expect(await page.getByRole("link", { name: "Settings" }).textContent()).toBe("")
  await toggle.press("Enter")
  expect(await width()).toBe("420")
})

test("a row far out of sight is reached by keys, and then its buttons", async () => {
  await page.goto(new URL("/?chats=4000#/settings", page.url()).href)
  await rows.first().focus()
  // The last sections are folded.
  await press("End", "ArrowUp", "ArrowUp")
  expect(await focused()).toBe(await idOf(rows.last()))
  const buttons = page.locator("li[data-entry]").last().locator("span > button")
  await buttons.first().waitFor()
  await press("Tab", "Tab")
  expect(await focused()).toBe(await idOf(buttons.last()))
})
