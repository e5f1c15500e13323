/** Images and files in an agent's reply. */

import { once } from "node:events"
import { mkdtempSync, readFileSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "playwright-core"
import sharp from "sharp"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { ScriptStep } from "../gateway/testing/control/test-control.ts"
import { ask } from "./ask.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"
import { waitForOverlay, waitForOverlayEnd } from "./wait-for-overlay.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-files-"))
const control = join(home, "control.json")
const imagePath = join(home, "wide.png")
/** Displayed as it is, it ends in ".png". */
const disguised = "a\u202egnp.exe"

const requests: string[] = []
const web = createServer((request, response) => {
  requests.push(request.url!)
  response.setHeader("content-type", "image/png").end(readFileSync(imagePath))
})

let application: RunningApplication
let page: Page

beforeAll(async () => {
  const image = sharp({ create: { width: 800, height: 400, channels: 3, background: "teal" } })
  writeFileSync(imagePath, await image.png().toBuffer())
  writeFileSync(join(home, "report.md"), "# All is well")
  writeFileSync(join(home, disguised), "")
  await once(web.listen(0, "127.0.0.1"), "listening")
  application = await startApplication(home, { BRANTLIX_TEST_CONTROL: control })
  page = application.page
})
afterAll(async () => {
  await application?.quit()
  web.close()
})

const transcript = () => page.getByTestId("acp-chat-timeline")

async function askAndWait(prompt: string, ...turn: ScriptStep[]): Promise<void> {
  writeFileSync(control, JSON.stringify({ turns: [turn] }))
  await ask(page, prompt)
  await transcript().getByText("That is all.").last().waitFor()
}

const widthOf = (alt: string) =>
  page.getByAltText(alt).evaluate(image => (image as HTMLImageElement).naturalWidth)

test("files in a reply are shown as cards, and web images in its text load after a click", async () => {
  const origin = `http://127.0.0.1:${(web.address() as AddressInfo).port}`
  const text = `Here they are:
MEDIA:${home}/report.md
MEDIA:${home}/missing.pdf
MEDIA:${home}/${disguised}

![From the web](${origin}/a.png?data) ![From here](file://${imagePath})

That is all.`
  const content = { type: "image", uri: `${origin}/part.png`, mimeType: "image/png" }
  await askAndWait(
    "Show me",
    { thought: `![Thought of](${origin}/thought.png?data)` },
    { update: { sessionUpdate: "agent_message_chunk", content } },
    { text },
  )

  const looksRight = async () => {
    await page.getByRole("button", { name: "Preview report.md" }).waitFor()
    await page.getByRole("button", { name: "Attachment unavailable: missing.pdf" }).waitFor()
    await page.getByText("a\\u{202e}gnp.exe").waitFor()
    await expect.poll(() => widthOf("From here")).toBe(800)
    expect(await transcript().innerText()).not.toContain("MEDIA:")
  }
  await looksRight()
  // Images outside of the agent's text are loaded immediately.
  await expect.poll(() => requests).toEqual(["/part.png"])
  await page
    .getByRole("button", { name: /Show picture from 127\.0\.0\.1/ })
    .last()
    .click()
  await expect.poll(() => widthOf("From the web")).toBe(800)
  await page.reload()
  await looksRight()
  expect(requests.filter(path => path.endsWith("data"))).toEqual(["/a.png?data"])

  const copied = await page.getByAltText("From here").evaluate(image => {
    getSelection()!.selectAllChildren(image.closest("p")!)
    const clipboardData = new DataTransfer()
    image.dispatchEvent(new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true }))
    return clipboardData.getData("text/html")
  })
  expect(copied).toContain(`src="data:image/png;base64,${readFileSync(imagePath, "base64")}"`)

  await page.getByRole("button", { name: "Preview report.md" }).click()
  await page.getByRole("heading", { name: "All is well" }).waitFor()
  await page.getByAltText("From here").click()
  await page.getByRole("img", { name: "wide.png" }).waitFor()
})

test("an image can be copied, and saved to a chosen path; a failed save says why", async () => {
  const content = { type: "image", uri: `file://${imagePath}`, mimeType: "image/png" }
  await askAndWait(
    "And a picture",
    { update: { sessionUpdate: "agent_message_chunk", content } },
    { text: "That is all." },
  )
  await page.getByRole("button", { name: "Copy image" }).last().click()
  await page.getByRole("button", { name: "Image copied" }).waitFor()

  const saveTo = async (path: string) => {
    await page.getByRole("button", { name: "Save image" }).last().click()
    await waitForOverlay(page)
    await page.keyboard.press("Control+A")
    await page.keyboard.type(path)
    await page.keyboard.press("Enter")
    await waitForOverlayEnd(page)
  }
  await saveTo("/proc/picture.png")
  await page.getByText("Could not save the picture: no such file or directory").waitFor()
  const copy = join(home, "copy.png")
  await saveTo(copy)
  await page.getByRole("button", { name: "Image saved" }).waitFor()
  expect(readFileSync(copy)).toEqual(readFileSync(imagePath))
})
