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

test("the history is a single tab stop, and the arrow keys move through it", async () => {
  await page.getByTestId("sidebar-nav-settings").focus()
  await press("Tab", "Home", "ArrowDown", "ArrowDown")
  expect(await focused()).toBe(await idOf(rows.first()))
  await press("Tab", "Tab", "Tab")
  expect(await focused()).toBe("sidebar-recharge-button")
  await press("Shift+Tab", "Shift+Tab", "Shift+Tab")
  expect(await focused()).toBe(await idOf(rows.first()))
})

test("a chat's new name is saved by Enter or a click elsewhere, and dropped by Escape or Cancel", async () => {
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

test("a chat that moves to another date group keeps the focus, and the name that is being typed", async () => {
  const row = page.getByTestId("session-bucket-withinWeek").first().locator("li > button").first()
  const id = (await idOf(row))!
  const bucket = () =>
    page.getByTestId(id).evaluate(element => element.closest("div[data-testid]")?.getAttribute("data-testid"))
  const sendReply = () => {
    const event = { type: "assistant.delta", runId: "1", sessionKey: id.replace("sidebar-session-", "") }
    return page.evaluate(`sendHostEvent("chat:runtime-event", ${JSON.stringify(event)})`)
  }
  await row.focus()
  await press("Tab", "Enter")
  await page.keyboard.type("Half a ")
  await sendReply()
  // The list is updated with a delay.
  await page.waitForTimeout(2200)
  await page.keyboard.type("name")
  await press("Enter")
  await expect.poll(bucket, { timeout: 10_000 }).toBe("session-bucket-today")
  expect(await page.getByTestId(id).locator("span").first().textContent()).toBe("Half a name")
  expect(await focused()).toBe(id)
})

test("renaming a chat isn't interrupted when the chat moves to another folder's group", async () => {
  const [renamed, other] = [(await idOf(rows.nth(1)))!, (await idOf(rows.nth(2)))!]
  await page.getByTestId(renamed).dblclick()
  await page.keyboard.type("Half a ")
  await page.evaluate(`{
    const { hostInvoke } = tessro
    tessro.hostInvoke = async request => {
      const response = await hostInvoke(request)
      for (const session of response.data?.sessions ?? []) session.workspacePath = "/home/anna/elsewhere"
      return response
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

test("saving one chat's name slowly doesn't interrupt renaming the next chat", async () => {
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

test("the list is still updated after a chat was deleted while it was being renamed", async () => {
  const keyOf = async (row: Locator) => (await idOf(row))!.replace("sidebar-session-", "")
  const sendEvent = (event: object) =>
    page.evaluate(`sendHostEvent("chat:runtime-event", ${JSON.stringify(event)})`)
  const list = page.getByTestId("session-bucket-withinWeek").first().locator("li > button")
  const [vanishing, other] = [await keyOf(list.first()), await keyOf(rows.last())]
  await list.first().dblclick()
  const id = JSON.stringify(vanishing)
  await page.evaluate(
    `tessro.hostInvoke({ id: "1", module: "sessions", action: "delete", payload: { id: ${id} } })`,
  )
  await sendEvent({ type: "run.ended", runId: "1", sessionKey: "agent:main:elsewhere", status: "completed" })
  await page.getByRole("textbox", { name: "Session title" }).waitFor({ state: "detached" })
  const row = page.getByTestId("session-bucket-today").getByTestId(`sidebar-session-${other}`)
  // Sent repeatedly, as by a running reply: a list that was requested before still has the old time.
  const hasMoved = async () => {
    await sendEvent({ type: "assistant.delta", runId: "2", sessionKey: other })
    return row.isVisible()
  }
  await expect.poll(hasMoved).toBe(true)
})

test("renaming a chat isn't interrupted when the gateway starts", async () => {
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

test("a chat that waits for the user is marked, even in a collapsed list and after a reload", async () => {
  const marks = page.getByRole("img", { name: "Waits for your answer" })
  const id = (await idOf(rows.nth(1)))!
  const sendEvent = (event: object) =>
    page.evaluate(
      `sendHostEvent("chat:runtime-event", ${JSON.stringify({ runId: "1", sessionKey: id.replace("sidebar-session-", ""), ...event })})`,
    )
  const question = { type: "approval.updated", itemId: "2" }
  await sendEvent({ ...question, status: "pending" })
  await page.getByTestId(id).getByRole("img").waitFor()
  await page
    .getByTestId(/^workspace-session-group-toggle/)
    .first()
    .click()
  expect(await marks.count()).toBe(1)
  await sendEvent({ ...question, status: "approved" })
  await marks.waitFor({ state: "detached" })
  await sendEvent({ ...question, status: "pending" })
  await marks.waitFor()
  await page.getByTestId("sidebar-collapse-toggle").click()
  await page.reload()
  await marks.waitFor()
  await sendEvent({ type: "run.ended", status: "aborted" })
  await marks.waitFor({ state: "detached" })
  await page.getByTestId("sidebar-collapse-toggle").click()
})

test("deleting a chat focuses the next one, and deleting the last one focuses New Chat", async () => {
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

test("a workspace whose folder is missing can be deleted together with its chats", async () => {
  const group = page.getByTestId(/^workspace-session-group-[^-]*gone$/)
  await group.getByText("Unavailable").waitFor()
  await group.getByRole("button", { name: "Delete unavailable workspace gone" }).click()
  await page.getByText("all 10 sessions").waitFor()
  await page.getByRole("button", { name: "Delete workspace and sessions" }).click()
  await group.waitFor({ state: "detached" })
  expect(await page.getByText("Unavailable").count()).toBe(0)
})

test("the sidebar can be resized with the mouse and the keyboard, unless it is collapsed", async () => {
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

test("in a list of 4000 chats, the keyboard reaches the last row and its buttons", async () => {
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
