/** Images that the agent requests, and that arrive while the chat continues. */

import { mkdirSync, mkdtempSync, readdirSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Locator, Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { ScriptStep } from "../gateway/testing/control/test-control.ts"
import { startImages } from "../gateway/testing/services/images.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-pictures-"))
const control = join(home, "control.json")
const start = () => startApplication(home, { BRANTLIX_TEST_CONTROL: control })

let images: Awaited<ReturnType<typeof startImages>>
let application: RunningApplication
let page: Page

beforeAll(async () => {
  images = await startImages()
  mkdirSync(join(home, ".brantlix"))
  writeFileSync(join(home, ".brantlix/brantlix.json"), JSON.stringify(images.config))
  application = await start()
  page = application.page
})
afterAll(async () => {
  await application?.quit()
  images?.close()
})

const soon = <T>(look: () => Promise<T>) => expect.poll(look, { timeout: 20_000 })
const input = () => page.getByTestId("chat-composer-input")
const shownImages = () => page.getByTestId("acp-image-part").getByRole("img")
const transcript = () => page.getByTestId("acp-chat-timeline").innerText()
const view = () => page.getByTestId("chat-scroll-container")
const placeOf = async (element: Locator) => Math.round((await element.boundingBox())!.y)
/** Returns the position of an element once the view has stopped scrolling. */
async function restingPlaceOf(element: Locator): Promise<number> {
  let place = await placeOf(element)
  const isAtRest = async () => {
    const last = place
    await page.waitForTimeout(500)
    place = await placeOf(element)
    return place === last
  }
  await soon(isAtRest).toBe(true)
  return place
}
async function scrollToStart(): Promise<void> {
  await view().hover()
  await page.mouse.wheel(0, -100_000)
}
/** Returns the number of images that the gateway still has to deliver. */
const pendingImages = () =>
  readdirSync(join(home, ".brantlix/state/pictures")).filter(name => name.endsWith(".json")).length
const order: ScriptStep = { tool: { name: "image_generate", input: { prompt: "A red circle" } } }

async function askAndWait(prompt: string, ...turn: ScriptStep[]): Promise<void> {
  writeFileSync(control, JSON.stringify({ turns: [turn] }))
  await soon(() => input().isEnabled()).toBe(true)
  await input().pressSequentially(prompt)
  await page.keyboard.press("Enter")
  const text = turn.findLast(({ text }) => text)?.text ?? ""
  await soon(transcript).toContain(text.trim().split("\n").at(-1)!)
  await page.getByRole("button", { name: "Stop" }).waitFor({ state: "hidden" })
}

test("an image that arrives late is shown without moving the text in view", async () => {
  images.respondWith("wait")
  await askAndWait("Draw a circle", order, { text: "It is on its way." })
  await askAndWait("And now?", {
    text: Array.from({ length: 60 }, (_, index) => `Line ${index}.`).join("\n\n"),
  })
  await view().hover()
  await page.mouse.wheel(0, -300)
  await page.getByTestId("chat-scroll-to-latest").waitFor()
  const line = page.getByText("Line 45.")
  const before = await restingPlaceOf(line)
  images.respondWith("picture")
  await expect.poll(pendingImages, { timeout: 20_000 }).toBe(0)
  await page.waitForTimeout(500)
  expect(await placeOf(line)).toBe(before)
  await scrollToStart()
  await soon(() => shownImages().count()).toBe(1)
})

test("a failed image generation shows the service's error", async () => {
  images.respondWith({ status: 400, message: "The quota is used up" })
  await askAndWait("Another one", order, { text: "It is on its way again." })
  await soon(transcript).toContain(
    "The picture could not be made: The image service answered 400: The quota is used up",
  )
})

test("after a reload and a restart, images and errors are shown once and in their place", async () => {
  const isWhole = async () => {
    await soon(transcript).toContain("The quota is used up")
    expect((await transcript()).match(/quota is used up/g)).toHaveLength(1)
    await scrollToStart()
    await soon(() => shownImages().count()).toBe(1)
    const text = await transcript()
    expect(text).toMatch(/Draw a circle.*It is on its way\..*The image is ready\./s)
    expect(text).not.toMatch(/Inter-session|MEDIA:/)
  }
  await page.reload()
  await isWhole()
  await application.end()
  application = await start()
  page = application.page
  await isWhole()
})

test("an image that arrives in a half visible tool call doesn't move the text below it", async () => {
  await page.keyboard.press("Control+n")
  images.respondWith("wait")
  const text = Array.from({ length: 60 }, (_, index) => `Row ${index}.`).join("\n\n")
  await askAndWait("Draw and tell", order, { text })
  await scrollToStart()
  const call = page.getByTestId("acp-tool-call-card")
  await soon(() => call.getAttribute("data-expanded")).toBe("false")
  // Leaves half of the call in view.
  await page.mouse.wheel(0, (await placeOf(call)) + 14 - (await placeOf(view())))
  const row = page.getByText("Row 3.", { exact: true })
  const before = await restingPlaceOf(row)
  images.respondWith("picture")
  await soon(() => shownImages().count()).toBe(1)
  expect(await placeOf(row)).toBe(before)
})
