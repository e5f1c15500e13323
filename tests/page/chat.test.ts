import type { Page } from "playwright-core"
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from "vitest"
import { openPage } from "./open-page.ts"

let page: Page
let close: (() => Promise<void>) | undefined

beforeAll(async () => {
  ;({ page, close } = await openPage("/"))
})
afterAll(() => close?.())

const rows = () => page.locator("li[data-entry] > button")
const input = () => page.getByTestId("chat-composer-input")
const banner = () => page.getByTestId("acp-error-banner")
const timeline = () => page.getByTestId("acp-chat-timeline")

beforeEach(async () => {
  // Otherwise, unanswered prompts would be there again. The database is deleted once the page that uses it is gone.
  await page.evaluate("localStorage.clear(); void indexedDB.deleteDatabase('tessro')")
  await page.reload()
  await timeline().waitFor()
})

/** Makes the main process refuse an action from now on. The page's calls are counted in `refused`. */
const refuse = (action: string, error: string) =>
  page.evaluate(`{
    const { hostInvoke } = tessro
    globalThis.refused = 0
    tessro.hostInvoke = async request => {
      if (request.action !== "${action}") return hostInvoke(request)
      refused++
      return { id: request.id, ok: true, data: { success: false, error: "${error}" } }
    }
    globalThis.endRefusal = () => { tessro.hostInvoke = hostInvoke }
  }`)

test("a chat that fails to load isn't retried until the user opens it again", async () => {
  await refuse("loadAcpSession", "The disk is on fire")
  await rows().nth(1).click()
  await banner().getByText("The disk is on fire").waitFor()
  expect(await banner().getByRole("heading").textContent()).toBe("Failed to load session")
  expect(await page.getByTestId("acp-chat-loading").count()).toBe(0)
  await page.waitForTimeout(300)
  expect(await page.evaluate("refused")).toBe(1)
  await page.evaluate("endRefusal()")
  await rows().nth(1).click()
  await timeline().waitFor()
  expect(await banner().count()).toBe(0)
})

test("a chat that was never answered opens empty, and a refused prompt returns with its reason", async () => {
  await refuse("loadAcpSession", "The reply was never sent")
  await rows().nth(1).click()
  await page.getByTestId("acp-chat-empty-state").waitFor()
  expect(await banner().count()).toBe(0)
  await input().fill("Hello")
  await page.keyboard.press("Enter")
  await banner().getByText("never sent").waitFor()
  await expect.poll(() => input().inputValue()).toBe("Hello")
  await page.evaluate("endRefusal()")
})

test("the prompt of a chat that can't be created returns to the composer with the reason", async () => {
  await page.getByTestId("sidebar-new-chat").click()
  await refuse("loadAcpSession", "No room left")
  await input().fill("Hello")
  await page.keyboard.press("Enter")
  await banner().getByText("No room left").waitFor()
  expect(await banner().getByRole("heading").textContent()).toBe("Failed to send prompt")
  await expect.poll(() => input().inputValue()).toBe("Hello")
  await page.evaluate("endRefusal()")
  await page.keyboard.press("Enter")
  await timeline().getByText("Hello").waitFor()
  expect(await banner().count()).toBe(0)
})

test("a prompt for a chat that is still loading is sent, even if the user opens another chat", async () => {
  const shown = await rows().first().textContent()
  await page.evaluate(`{
    const { hostInvoke } = tessro
    const started = new Promise(resolve => { globalThis.startAgent = resolve })
    tessro.hostInvoke = async request => {
      if (request.action === "loadAcpSession") await started
      if (request.action === "sendAcpPrompt") globalThis.prompt = request.payload.message
      return hostInvoke(request)
    }
  }`)
  await page.getByTestId("sidebar-new-chat").click()
  await input().fill("Hello")
  await page.keyboard.press("Enter")
  await timeline().getByText("Hello").waitFor()
  await rows().getByText(shown!).first().click()
  await page.evaluate("startAgent()")
  await expect.poll(() => page.evaluate("globalThis.prompt")).toBe("Hello")
  await timeline().waitFor()
  expect(await timeline().getByText("Hello", { exact: true }).count()).toBe(0)
  await rows().getByText("Hello", { exact: true }).click()
  await timeline().getByText("Hello", { exact: true }).waitFor()
  expect(await input().inputValue()).toBe("")
})

test.each(["acp", "legacy"])("a prompt sent before chats are listed is kept: %s", async chatRuntime => {
  const context = await page.context().browser()!.newContext()
  onTestFinished(() => context.close())
  const early = await context.newPage()
  await early.addInitScript(`{
    localStorage.setItem("fake-bridge-settings", '${JSON.stringify({ chatRuntime })}')
    let bridge
    const listed = new Promise(resolve => { globalThis.listChats = resolve })
    const set = ({ hostInvoke }) => {
      bridge = {
        async hostInvoke(request) {
          if (request.payload?.method === "sessions.list") await listed
          return hostInvoke(request)
        },
      }
    }
    Object.defineProperty(window, "tessro", { get: () => bridge, set })
  }`)
  await early.goto(new URL("/?chats=0", page.url()).href)
  await early.getByTestId("chat-composer-input").fill("Hello")
  await early.keyboard.press("Enter")
  await early.getByText("Will be sent as soon as possible").waitFor()
  await early.evaluate("listChats()")
  await early.getByTestId("chat-scroll-container").getByText("Hello", { exact: true }).waitFor()
})

test("a failed prompt still shows its error after the user was on another page", async () => {
  await refuse("sendAcpPrompt", "No credit")
  await input().fill("Hello")
  await page.keyboard.press("Enter")
  await page.getByTestId("sidebar-nav-settings").click()
  await page.getByTestId("settings-page").waitFor()
  await page.goBack()
  await banner().getByText("No credit").waitFor()
  expect(await banner().getByRole("heading").textContent()).toBe("Failed to send prompt")
})

test("deleting the only chat shows the start screen, even during a reply", async () => {
  await page.goto(new URL("/?chats=1", page.url()).href)
  await timeline().waitFor()
  await input().fill("Hello")
  await page.keyboard.press("Enter")
  await page.getByRole("button", { name: "Stop" }).waitFor()
  await rows().hover()
  await page.getByRole("button", { name: /^Delete: / }).click()
  await page.getByRole("dialog").getByRole("button", { name: "Delete" }).click()
  await page.getByText("What can I do for you?").waitFor()
  expect(await timeline().count()).toBe(0)
  expect(await rows().count()).toBe(0)
})

test("double-clicking Allow answers one question, and the next one says that it still waits", async () => {
  await page.evaluate(`{
    const { sendHostEvent, performance } = window
    const { hostInvoke } = tessro
    // Stops the clock, since a slow machine could take long between two clicks.
    const now = performance.now()
    globalThis.later = 0
    performance.now = () => now + later
    globalThis.answered = []
    let first
    window.sendHostEvent = (channel, sent) => {
      if (channel === "chat:acp-permission-request") first = sent
      sendHostEvent(channel, sent)
    }
    tessro.hostInvoke = async request => {
      if (request.action !== "respondAcpPermission") return hostInvoke(request)
      answered.push(request.payload.requestId)
      const toolCall = { toolCallId: "second", title: "The second command" }
      const next = { ...first, requestId: "second", request: { ...first.request, toolCall } }
      if (answered.length === 1) sendHostEvent("chat:acp-permission-request", next)
      return { id: request.id, ok: true, data: { success: true } }
    }
  }`)
  const answered = () => page.evaluate("answered.length")
  const allow = page.getByTestId("acp-permission-card").locator("button:enabled", { hasText: "Allow once" })
  await input().fill("Hello")
  await page.keyboard.press("Enter")
  // Without the mouse: while the list is still moving, a press could begin on the button and end beside it.
  await allow.dispatchEvent("click")
  await page.getByRole("group", { name: "The second command" }).waitFor()
  await allow.dispatchEvent("click")
  await page.getByText("It still waits for your answer.").waitFor()
  expect(await answered()).toBe(1)
  expect(await input().evaluate(element => element === document.activeElement)).toBe(true)
  await page.evaluate("later = 500")
  await allow.press("Enter")
  await expect.poll(answered).toBe(2)
})

test("a further button in a question leaves Allow and Deny in their place, and goes with the answer", async () => {
  await page.evaluate(`{
    const { sendHostEvent } = window
    window.sendHostEvent = (channel, sent) => {
      const all = { optionId: "all", name: "Allow all commands ".repeat(9), kind: "allow_always" }
      if (channel === "chat:acp-permission-request") sent.request.options.push(all)
      sendHostEvent(channel, sent)
    }
  }`)
  await input().fill("Hello")
  await page.keyboard.press("Enter")
  const question = page.getByTestId("acp-permission-card")
  const topOf = async (name: string) => (await question.getByRole("button", { name }).boundingBox())!.y
  // The question is at the end of the chat, so its last row is always in the same place.
  expect(await topOf("Allow once")).toBeGreaterThan(await topOf("Allow all"))
  await input().press("Shift+Tab")
  expect(await page.locator(":focus").innerText()).toBe("Deny")
  await page.keyboard.press("Enter")
  await question.getByText("Rejected").waitFor()
  expect(await question.innerText()).not.toContain("Allow all")
})
