/** The chat as a new user meets it, from the first start on. */

import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Locator, Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { ScriptStep } from "../gateway/testing/control/test-control.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-chat-"))
const project = join(home, "project")
const control = join(home, "control.json")
const start = () => startApplication(home, { BRANTLIX_TEST_CONTROL: control })

let application: RunningApplication
let page: Page

beforeAll(async () => {
  mkdirSync(project)
  application = await start()
  page = application.page
})
afterAll(() => application?.quit())

/** Sets what the agent does with the next prompt. Until the first call, the built-in agent answers. */
const play = (...turn: ScriptStep[]) => writeFileSync(control, JSON.stringify({ turns: [turn] }))
const lines = (name: string, count: number): ScriptStep => ({
  repeat: count,
  steps: [{ text: `${name} {n}.\n\n`, waitMs: 20 }],
})

const soon = <T>(look: () => Promise<T>) => expect.poll(look)
const input = () => page.getByTestId("chat-composer-input")
const transcript = () => page.getByTestId("acp-chat-timeline").innerText()
const lastReply = () => page.getByTestId("acp-assistant-message").last().innerText()
/** Returns the last number in a reply of numbered lines. */
const lastLine = async () => Number(/(\d+)\.\s*$/.exec(await lastReply())?.[1] ?? 0)
const hasEnded = () => page.getByRole("button", { name: "Stop" }).waitFor({ state: "hidden" })
const chat = (title: string) => page.getByTestId("session-history").getByText(title)

/** Types a prompt key by key. Unlike `ask` in other tests, doesn't wait until the composer is empty. */
async function typeAndSend(prompt: string): Promise<void> {
  await soon(() => input().isEnabled()).toBe(true)
  await input().pressSequentially(prompt)
  await page.keyboard.press("Enter")
}

/** Returns all messages of the open chat. Scrolls through it, since the page only contains what is near the view. */
function conversation(): Promise<string[]> {
  return page.getByTestId("chat-scroll-container").evaluate(async view => {
    const messages = new Map<string, string>()
    const nextIdleFrame = async () => {
      await new Promise(requestAnimationFrame)
      await new Promise(resolve => requestIdleCallback(resolve))
    }
    view.dispatchEvent(new WheelEvent("wheel", { deltaY: -1 }))
    for (let position = 0; position < view.scrollHeight; position += view.clientHeight / 2) {
      view.scrollTop = position
      // Once for the rows that come into view, and once for those that follow if these are lower than estimated.
      await nextIdleFrame()
      await nextIdleFrame()
      for (const row of view.querySelectorAll<HTMLElement>("[data-row]")) {
        const text = row.querySelector("[data-testid=acp-user-message], [data-testid=acp-assistant-message]")
        if (text) messages.set(row.dataset.row!, text.textContent)
      }
    }
    return [...messages.values()]
  })
}

test("the first message gets a reply, and text typed while its chat is created isn't lost", async () => {
  await typeAndSend("Hello")
  await page.keyboard.type("And then?")
  expect(await input().inputValue()).toBe("And then?")
  await input().fill("")
  await soon(transcript).toContain("built-in offline agent")
  expect(await page.getByRole("alert").count()).toBe(0)
})

test("a reply is shown while it is being written", async () => {
  play(lines("Line", 60))
  await typeAndSend("Tell me more")
  const seen = new Set<number>()
  await soon(async () => {
    const line = await lastLine()
    seen.add(line)
    return line
  }).toBe(60)
  expect(seen.size).toBeGreaterThan(3)
})

test("after scrolling up, the text in view stays in place while the reply grows, ends and folds", async () => {
  const look = { tool: { name: "list", input: { path: "." } } }
  play({ thought: "Where is it?" }, look, look, look, look, lines("Row", 90))
  await typeAndSend("Look around")
  await soon(lastReply).toContain("Row")
  await soon(lastLine).toBeGreaterThan(50)
  await page.getByTestId("chat-scroll-container").hover()
  await page.mouse.wheel(0, -300)
  await page.getByTestId("chat-scroll-to-latest").waitFor()
  const firstInView = await page.getByTestId("chat-scroll-container").evaluate(view => {
    const { top } = view.getBoundingClientRect()
    const isInView = (line: Element) => line.getBoundingClientRect().top > top
    return [...view.querySelectorAll("[data-testid=acp-assistant-message] p")].find(isInView)!.textContent
  })
  const line = page.getByText(firstInView, { exact: true })
  const before = await line.boundingBox()
  await hasEnded()
  // The tool calls fold a second later.
  await page.waitForTimeout(1500)
  expect(await line.boundingBox()).toEqual(before)
})

const interactions: [name: string, line: string, interact: (view: Locator) => Promise<void>][] = [
  [
    "text is being selected",
    "Step",
    async view => {
      await view.hover()
      await page.mouse.down()
    },
  ],
  // The view itself moves only a moment later.
  ["the user begins to scroll up", "Stair", view => view.dispatchEvent("wheel", { deltaY: -1 })],
]

test.each(interactions)(
  "a growing reply doesn't scroll while %s, and a button then leads to its end",
  async (_, name, interact) => {
    // A list is one row, which soon grows beyond the view.
    play(lines(`- ${name}`, 2000))
    await typeAndSend("Count")
    await soon(lastReply).toContain(`${name} 60.`)
    const view = page.getByTestId("chat-scroll-container")
    const height = () => view.evaluate(({ scrollHeight }) => scrollHeight)
    await interact(view)
    try {
      const line = view.getByText(`${name} ${await lastLine()}.`, { exact: true })
      const before = await line.boundingBox()
      await soon(height).toBeGreaterThan((await height()) + 300)
      expect(await line.boundingBox()).toEqual(before)
      await page.mouse.up()
      await page.getByTestId("chat-scroll-to-latest").click()
    } finally {
      await page.mouse.up()
      await page.getByRole("button", { name: "Stop" }).click()
    }
    await hasEnded()
    const wayToEnd = () => view.evaluate(view => view.scrollHeight - view.clientHeight - view.scrollTop)
    await soon(wayToEnd).toBeLessThan(2)
  },
)

test("a command runs only once the user allows it; until then, its chat is marked", async () => {
  const list = join(home, ".brantlix/workspace/list.txt")
  play(
    { tool: { name: "write", input: { path: "list.txt", content: "milk\n" } } },
    { tool: { name: "exec", input: { command: "echo eggs >> list.txt" } } },
    { text: "Both are on the list." },
  )
  await typeAndSend("Put milk and eggs on my list")
  const allow = page.getByRole("button", { name: "Allow once" })
  await allow.waitFor()
  await page.getByTestId("acp-tool-call-card").last().getByText("Waiting").waitFor()
  expect(readFileSync(list, "utf8")).toBe("milk\n")
  await page.keyboard.press("Control+n")
  const mark = page.getByRole("img", { name: "Waits for your answer" })
  await mark.waitFor()
  await chat("Hello").click()
  await allow.click()
  expect(await mark.count()).toBe(0)
  await soon(lastReply).toBe("Both are on the list.")
  expect(readFileSync(list, "utf8")).toBe("milk\neggs\n")
})

test("a reply can be stopped, and the next prompt is answered", async () => {
  play(lines("Endless", 2000))
  await typeAndSend("Never stop")
  await soon(lastLine).toBeGreaterThan(5)
  await page.getByRole("button", { name: "Stop" }).click()
  await hasEnded()
  expect(await lastLine()).toBeLessThan(2000)
  play({ text: "I am listening." })
  await typeAndSend("Are you there?")
  await soon(lastReply).toBe("I am listening.")
})

test("a reply continues while the user works in another chat with another folder", async () => {
  // Held until the other chat has its reply: the next start opens the chat with the latest one.
  play(lines("First", 199), { hold: "end" }, { text: "First 200." })
  await typeAndSend("Take your time")
  await soon(lastLine).toBeGreaterThan(5)
  const before = await lastLine()

  await page.keyboard.press("Control+n")
  await page.getByText("What can I do for you?").waitFor()
  const folder = page.getByTestId("chat-composer").getByRole("button", { name: "Default workspace" })
  await folder.click()
  await page.getByRole("menuitem", { name: "Choose workspace" }).click()
  await soon(async () => page.frame("tessro-overlay")).not.toBeNull()
  const dialog = page.frame("tessro-overlay")!
  await dialog.getByRole("textbox").fill(project)
  await page.keyboard.press("Enter")
  await dialog.getByRole("button", { name: "Use workspace" }).click()
  await page.getByTestId("chat-composer").getByTitle(project).waitFor()
  play({ tool: { name: "write", input: { path: "here.txt", content: "" } } }, { text: "The second chat." })
  await typeAndSend("Where am I?")
  await soon(lastReply).toBe("The second chat.")
  expect(readFileSync(join(project, "here.txt"), "utf8")).toBe("")
  expect(await transcript()).not.toContain("First")

  await chat("Hello").click()
  await soon(lastReply).toContain("First")
  expect(await lastLine()).toBeGreaterThan(before)
  await soon(async () => existsSync(`${control}.end`)).toBe(true)
  rmSync(`${control}.end`)
  await soon(lastReply).toContain("First 200.")
  expect(await transcript()).not.toContain("second chat")
})

test("a restart keeps the messages and folders of the chats, which can be continued", async () => {
  const before = await conversation()
  await application.end()
  application = await start()
  page = application.page
  await soon(lastReply).toContain("First 200.")
  expect(await conversation()).toEqual(before)
  play({ text: "Welcome back." })
  await typeAndSend("Still there?")
  await soon(lastReply).toBe("Welcome back.")

  await chat("Where am I?").click()
  await soon(conversation).toEqual(["Where am I?", "The second chat."])
  expect(await page.getByTestId("chat-composer").getByTitle(project).innerText()).toBe("project")
})

test("in a narrow window, the files panel has a button that leads to the agent's question", async () => {
  await page.setViewportSize({ width: 640, height: 400 })
  play({ tool: { name: "exec", input: { command: "sleep 0" } } }, { text: "Not done." })
  await typeAndSend("Do it")
  const reject = page.getByRole("button", { name: "Reject" })
  await reject.waitFor()
  expect(await page.getByTestId("chat-composer").innerText()).toContain("Waits for your answer")
  await page.getByTestId("chat-toolbar-actions").getByRole("button", { name: "Workspace" }).click()
  const panel = page.getByTestId("artifact-panel-aside")
  await panel.getByText("Waits for your answer").waitFor()
  // The file must not cover the composer.
  await input().click()
  await panel.getByRole("button", { name: "Show", exact: true }).click()
  await reject.click()
  await soon(lastReply).toBe("Not done.")
})
