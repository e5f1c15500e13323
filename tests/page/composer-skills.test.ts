import type { Page } from "playwright-core"
import { PNG } from "pngjs"
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest"
import { openAsNewUser, openPage } from "./open-page.ts"

let opened: Awaited<ReturnType<typeof openPage>> | undefined
let page: Page

beforeAll(async () => {
  opened = await openPage("composer.html")
})
afterAll(() => opened?.close())

beforeEach(async () => {
  page = await openAsNewUser(opened!.page)
  await page.locator("textarea:focus").waitFor()
})
afterEach(() => page.context().close())

const input = () => page.getByTestId("chat-composer-input")
const text = () => input().inputValue()
const caret = () => input().evaluate((field: HTMLTextAreaElement) => field.selectionStart)
const sent = async () => (await page.getByTestId("sent").textContent()) ?? ""
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}

async function chooseSkill(search: string) {
  await page.getByTitle("Choose skill").click()
  await page.getByRole("option", { name: search }).waitFor()
  await page.keyboard.type(search)
  await press("Enter")
  await page.locator("textarea:focus").waitFor()
}

test("the arrow keys and Backspace treat a skill token as one character, and undo restores it", async () => {
  await page.keyboard.type("ask")
  await chooseSkill("weekly-report")
  expect(await text()).toBe("ask /weekly-report  ")
  await page.keyboard.type("now")
  await press("Home", "ArrowRight", "ArrowRight", "ArrowRight", "ArrowRight")
  expect(await caret()).toBe(4)
  await press("ArrowRight")
  expect(await caret()).toBe(20)
  await press("ArrowLeft")
  expect(await caret()).toBe(4)
  await press("ArrowRight", "Backspace")
  expect(await text()).toBe("ask now")
  await press("Control+z")
  expect(await text()).toBe("ask /weekly-report  now")
  await press("Control+z", "Control+z")
  expect(await text()).toBe("ask")
})

test.each(["light", "dark"])("skill tokens align with the text of a long draft (%s)", async theme => {
  await page.evaluate(dark => document.documentElement.classList.toggle("dark", dark), theme === "dark")
  const lines = Array.from({ length: 40 }, (_, line) => {
    const words = "Tafel VAT 请写 fi ".repeat(line % 7)
    return `${words}${line % 3 ? "/weekly-report  and" : ""} (/site-texts  \twide)`
  })
  await input().fill(`${lines.join("\n")}\n`)
  const shots = async (scrollTop: number) => {
    await input().evaluate((field, top) => {
      field.scrollTop = top
      return new Promise(requestAnimationFrame)
    }, scrollTop)
    return input().screenshot({ animations: "disabled" })
  }
  const overlay = page.getByTestId("skill-token-overlay")
  await page.addStyleTag({
    content: `[data-testid=skill-token-overlay] span { color: inherit !important; background: none !important; box-shadow: none !important }
      textarea { caret-color: transparent !important }`,
  })
  const places = [0, 333, 5000]
  const drawn = []
  for (const place of places) drawn.push(await shots(place))
  await overlay.evaluate(layer => {
    layer.style.display = "none"
  })
  await input().evaluate(field => {
    field.style.color = "inherit"
  })
  // Single letters may be off by a fraction of a pixel. A whole pixel would change thousands.
  for (const [index, place] of places.entries()) {
    expect(differingPixels(await shots(place), drawn[index]!)).toBeLessThan(600)
  }
})

function differingPixels(one: Buffer, other: Buffer): number {
  const [first, second] = [one, other].map(image => new Uint32Array(PNG.sync.read(image).data.buffer))
  return first!.reduce((count, pixel, index) => count + Number(pixel !== second![index]), 0)
}

test("pressing Enter repeatedly sends a message once, without text that is typed afterwards", async () => {
  await chooseSkill("weekly-report")
  await page.keyboard.type("Write to the team about the week")
  await page.evaluate(`{
    const field = document.querySelector("textarea")
    const enter = () => field.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }))
    enter()
    enter()
    document.execCommand("insertText", false, " and more")
    enter()
  }`)
  await expect.poll(text).toBe(" and more")
  await expect.poll(sent).toContain("about the week")
  expect((await sent()).match(/about the week/g)).toHaveLength(1)
  expect(await sent()).toMatch(/^\/skill weekly-report Write to the team about the week\n\n\[TESSRO_/)
})

test("a skill that doesn't match the message is sent only after the user confirms it", async () => {
  await chooseSkill("weekly-report")
  await page.keyboard.type("Why is the sky blue?")
  await press("Enter")
  await page.getByRole("button", { name: "Review" }).click()
  await page.locator("textarea:focus").waitFor()
  expect(await text()).toBe("/weekly-report  Why is the sky blue?")
  await page.keyboard.type(" Really?")
  await press("Enter")
  await page.getByRole("button", { name: "Send anyway" }).dblclick()
  await expect.poll(sent).toContain("Why is the sky blue? Really?\n")
  expect((await sent()).match(/sky/g)).toHaveLength(1)
  expect(await text()).toBe("")
})

test("a draft that is restored after a reload is still sent with its skill", async () => {
  await chooseSkill("site-texts")
  await page.keyboard.type("Check the tone of the words")
  await page.reload()
  await expect.poll(text).toBe("/site-texts  Check the tone of the words")
  await press("Enter")
  await expect.poll(sent).toContain("Skill directory: /home/you/.brantlix/workspace/skills/site-texts")
})
