import type { CDPSession, Page } from "playwright-core"
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest"
import { openAsNewUser, openPage } from "./open-page.ts"

let opened: Awaited<ReturnType<typeof openPage>> | undefined
let page: Page
let devTools: CDPSession

beforeAll(async () => {
  opened = await openPage("composer.html")
})
afterAll(() => opened?.close())

beforeEach(async () => {
  page = await openAsNewUser(opened!.page)
  devTools = await page.context().newCDPSession(page)
  await expect.poll(isFocused).toBe(true)
})

afterEach(() => page.context().close())

const input = () => page.getByTestId("chat-composer-input")
const text = () => input().inputValue()
const isFocused = async () => (await page.locator("textarea:focus").count()) === 1
const sent = () => page.getByTestId("sent").textContent()
const attachments = () => page.getByTestId("chat-composer").getByRole("listitem").allInnerTexts()
/** Turns a switch without moving the focus, like the page's own changes. */
const toggle = (name: string) => page.getByRole("switch", { name }).dispatchEvent("click")

test("Enter sends the message, and Shift+Enter adds a line", async () => {
  await page.keyboard.type("  ")
  await page.keyboard.press("Enter")
  await page.keyboard.type("one")
  await page.keyboard.press("Shift+Enter")
  await page.keyboard.type("two")
  await page.keyboard.press("Enter")
  expect(await sent()).toBe("one\ntwo")
  expect(await text()).toBe("")
  await page.keyboard.type("three")
  await page.getByRole("button", { name: "Send" }).click()
  expect(await sent()).toBe("one\ntwo\nthree")
  expect(await isFocused()).toBe(true)
})

test("text can be composed with an input method, whose Enter doesn't send the message", async () => {
  const compose = (syllables: string) =>
    devTools.send("Input.imeSetComposition", {
      text: syllables,
      selectionStart: syllables.length,
      selectionEnd: syllables.length,
    })
  await page.keyboard.type("say ")
  await compose("ni")
  await devTools.send("Input.dispatchKeyEvent", { type: "keyDown", key: "Enter", windowsVirtualKeyCode: 13 })
  await toggle("Responding")
  await compose("nihao")
  expect(await text()).toBe("say nihao")
  await devTools.send("Input.insertText", { text: "你好" })
  expect(await text()).toBe("say 你好")
  expect(await sent()).toBe("")
  await page.keyboard.press("Enter")
  expect(await sent()).toBe("say 你好")
})

test("a message that can't be sent returns to the composer, where undo still works", async () => {
  await toggle("Refuse messages")
  await page.keyboard.type("first try")
  await page.keyboard.press("Enter")
  await expect.poll(text).toBe("first try")
  await page.keyboard.type("!")
  await page.keyboard.press("Control+z")
  expect(await text()).toBe("first try")
  await page.keyboard.type("?")
  await toggle("Refuse messages")
  await page.keyboard.press("Enter")
  expect(await sent()).toBe("first try?")
})

test("a refused message returns only to its own chat, and only into an empty composer", async () => {
  await toggle("Refuse messages")
  await page.keyboard.type("for the first chat")
  // The user is in another chat before the page has responded.
  await page.evaluate(`for (const label of ["Send", "Other chat"]) {
    document.querySelector("button[aria-label='" + label + "']").click()
  }`)
  await expect.poll(text).toBe("")
  await page.keyboard.type("something else")
  // This message is refused as well, and doesn't wait behind that of the other chat.
  await page.keyboard.press("Enter")
  await expect.poll(text).toBe("something else")
  await toggle("Other chat")
  expect(await text()).toBe("something else")
  // A busy chat keeps a refused message when the user leaves it.
  await toggle("Responding")
  await page.keyboard.press("Enter")
  await expect.poll(text).toBe("for the first chat")
  await toggle("Other chat")
  await expect.poll(text).toBe("")
  await toggle("Other chat")
  await expect.poll(text).toBe("for the first chat")
})

test("the text and attachments of a draft survive a reload", async () => {
  await page.getByRole("button", { name: "Attach files" }).click()
  await page.keyboard.type("half a thought")
  await expect.poll(attachments).toHaveLength(2)
  const before = await attachments()
  await page.reload()
  await expect.poll(text).toBe("half a thought")
  await expect.poll(attachments).toEqual(before)
  await page.keyboard.type(", finished")
  await page.keyboard.press("Enter")
  expect(await sent()).toBe("half a thought, finished [notes.md] [Report of the year.pdf]")
})

test("many attachments don't make the composer fill the page", async () => {
  const names = Array.from({ length: 80 }, (_, index) => `${index}.md`)
  await page.evaluate(`dropFiles(...${JSON.stringify(names)})`)
  await page.getByText("79.md").waitFor()
  expect((await page.getByTestId("chat-composer").boundingBox())!.height).toBeLessThan(350)
})

test("files can be dropped and pasted, and a failed one blocks sending until it is retried", async () => {
  // The page leaves the text to the browser.
  expect(await page.evaluate(`pasteCells("Ann\\t12.5")`)).toBe(true)
  await page.evaluate(`pasteFiles("pasted.png"), dropFiles("dropped.md", "dropped.md")`)
  const names = () =>
    page
      .getByTestId("chat-composer")
      .getByRole("listitem")
      .evaluateAll(all => all.map(item => item.getAttribute("title")))
  await expect.poll(async () => (await names()).sort()).toEqual(["dropped.md", "pasted.png"])
  await page.evaluate(`pasteFiles("meanwhile.png"), dropFiles("missing.md")`)
  const retry = page.getByRole("button", { name: "Retry failed attachments" })
  await retry.waitFor()
  await expect.poll(names).toContain("meanwhile.png")
  expect(await page.getByRole("button", { name: "Send" }).isDisabled()).toBe(true)
  await page.keyboard.press("Enter")
  expect(await page.getByText("Will be sent as soon as possible").count()).toBe(0)
  await retry.click()
  await expect.poll(names).toContain("notes.md")
  expect(await page.getByRole("button", { name: "Send" }).isEnabled()).toBe(true)
})

test("pressing Enter right after pasting several images sends them all", async () => {
  await page.keyboard.type("Which one?")
  await page.evaluate(`pasteFiles("one.png", "two.png", "three.png")`)
  await page.keyboard.press("Enter")
  await expect.poll(sent).toBe("Which one? [one.png] [two.png] [three.png]")
})

test("closing a menu focuses the composer, and the message goes to the chosen agent", async () => {
  await page.keyboard.type("look it up")
  await page.getByTitle("Choose model").focus()
  await page.keyboard.press("Enter")
  await page.getByRole("menu").waitFor()
  await page.keyboard.press("Escape")
  await expect.poll(isFocused).toBe(true)
  await page.getByRole("button", { name: "Choose agent" }).press("Enter")
  await page.getByRole("menuitemcheckbox", { name: /Research/ }).press("Enter")
  await expect.poll(isFocused).toBe(true)
  const composer = page.getByTestId("chat-composer")
  await expect.poll(() => composer.innerText()).toMatch(/main chat\s+workspace-research\s+gpt-5\.5/)
  expect(await composer.getByTitle("Choose model").count()).toBe(0)
  await page.keyboard.press("Enter")
  expect(await sent()).toBe("look it up @research")
})

test("the user can keep typing while sending is disabled", async () => {
  await page.keyboard.type("half ")
  await toggle("Disabled")
  await page.keyboard.type("a thought")
  expect(await text()).toBe("half a thought")
  await page.keyboard.press("Control+a")
  await page.keyboard.press("Backspace")
  await page.keyboard.type("another one")
  await toggle("Disabled")
  expect(await text()).toBe("another one")
})

test("a message that can't be sent yet is sent once that is possible, unless it is edited", async () => {
  const hint = page.getByText("Will be sent as soon as possible")
  await page.keyboard.type("one")
  await toggle("Disabled")
  await page.keyboard.press("Enter")
  await hint.waitFor()
  await page.keyboard.type(", two")
  expect(await hint.count()).toBe(0)
  await toggle("Disabled")
  expect(await text()).toBe("one, two")
  await toggle("Disabled")
  await page.keyboard.press("Enter")
  await toggle("Disabled")
  await expect.poll(sent).toBe("one, two")
  expect(await text()).toBe("")
})

test("text typed after a click beside the input goes into it, from the first character on", async () => {
  await page.keyboard.type("one")
  const box = (await page.getByTestId("chat-composer").boundingBox())!
  // Above the box, and below its buttons.
  for (const y of [box.y - 100, box.y + box.height - 30]) {
    await page.mouse.click(box.x + box.width / 2, y)
    await page.keyboard.type(", two")
  }
  expect(await text()).toBe("one, two, two")
  await page.getByRole("button", { name: "Attach files" }).focus()
  await page.keyboard.press("Control+c")
  await page.keyboard.press("Shift")
  expect(await isFocused()).toBe(false)
})

test("the input takes the focus once it is enabled, but not from another field", async () => {
  await toggle("Disabled")
  await expect.poll(isFocused).toBe(false)
  await toggle("Disabled")
  await expect.poll(isFocused).toBe(true)
  await toggle("Disabled")
  await page.evaluate(`document.body.appendChild(document.createElement("input")).focus()`)
  await toggle("Disabled")
  await expect.poll(() => input().isEnabled()).toBe(true)
  expect(await isFocused()).toBe(false)
})
