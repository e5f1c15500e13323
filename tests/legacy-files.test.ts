/** Files and images that the agent creates, on the legacy chat page. */

import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { ScriptStep } from "../gateway/testing/control/test-control.ts"
import { startImages } from "../gateway/testing/services/images.ts"
import { ask } from "./ask.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-legacy-files-"))
const control = join(home, "control.json")
const start = () => startApplication(home, { BRANTLIX_TEST_CONTROL: control })

let images: Awaited<ReturnType<typeof startImages>>
let application: RunningApplication

function write(path: string, content: string): void {
  const file = join(home, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
}

beforeAll(async () => {
  images = await startImages()
  write(".brantlix/brantlix.json", JSON.stringify(images.config))
  write(".config/tessro/settings.json", JSON.stringify({ chatRuntime: "legacy" }))
  write(".brantlix/workspace/old.md", "one\n")
  write(".brantlix/workspace/unread.md", "one\n")
  application = await start()
})
afterAll(async () => {
  await application?.quit()
  images?.close()
})

const soon = <T>(look: () => Promise<T>) => expect.poll(look, { timeout: 30_000 })
const find = (testId: string) => application.page.getByTestId(testId)
const button = (name: string | RegExp) => find("chat-scroll-container").getByRole("button", { name })
const shown = () => find("chat-scroll-container").innerText()
const call = (name: string, input: object): ScriptStep => ({ tool: { name, input } })

async function askInNewChat(prompt: string, ...turn: ScriptStep[]): Promise<void> {
  await find("sidebar-new-chat").click()
  writeFileSync(control, JSON.stringify({ turns: [turn] }))
  await ask(application.page, prompt)
}

async function restart(): Promise<void> {
  await application.end()
  application = await start()
}
const open = (chat: string) => find("session-history").getByText(chat, { exact: true }).click()

test("files that the agent has written can be opened, and failed writes aren't listed", async () => {
  await askInNewChat(
    "Write files",
    call("write", { path: "site/index.html", content: "<h1>Home page</h1>" }),
    call("read", { path: "old.md" }),
    call("write", { path: "old.md", content: "one\ntwo\n" }),
    call("write", { path: "unread.md", content: "" }),
    call("edit", { path: "old.md", edits: [{ oldText: "three", newText: "four" }] }),
    { text: "Done, as in https://example.com/film.mp4" },
  )
  const looksRight = async () => {
    const panel = find("artifact-panel-aside")
    await soon(shown).toContain("Done, as in")
    await soon(shown).toMatch(/File changes \(2\).*old\.md\s.*\+1\s+-0\s+Modified/s)
    expect(await shown()).not.toContain("unread.md")
    await button("Show video from example.com").waitFor()
    await button(/^old\.md/).click()
    await panel.getByText("two").waitFor()
    await panel.getByRole("tab", { name: "Preview" }).click()
    await panel.getByText("one two").waitFor()
    await find("html-artifact-preview").click()
    await panel.getByRole("tab", { name: "Source" }).click()
    await panel.getByRole("tabpanel", { name: "Source" }).getByText("Home page").waitFor()
  }
  await looksRight()
  await restart()
  await open("Write files")
  await looksRight()
})

test("a MEDIA line in a reply is replaced by a card for its file", async () => {
  write(".brantlix/workspace/my table.csv", "a,b\n")
  const text = `Here it is.\nMEDIA:"${join(home, ".brantlix/workspace/my table.csv")}"`
  await askInNewChat("May I have it?", { text })
  await button(/^my table\.csv/).waitFor()
  expect(await shown()).not.toContain("MEDIA:")
})

test("an image still arrives after the user has stopped waiting for it", async () => {
  const stop = application.page.getByRole("button", { name: "Stop" })
  images.respondWith("wait")
  await askInNewChat("A slow picture", call("image_generate", { prompt: "Slow" }), { text: "On its way" })
  await soon(shown).toMatch(/On its way.*Generating image/s)
  await stop.click()
  await soon(() => stop.isVisible()).toBe(false)
  expect(await shown()).not.toContain("Generating image")
  images.respondWith("picture")
  await soon(shown).toContain("Generated image is ready.")
})

test("a turn ends when its image generation fails", async () => {
  images.respondWith({ status: 400, message: "Nothing to draw" })
  const isOver = async (text: string) => {
    await soon(shown).toContain(text)
    await soon(() => application.page.getByRole("button", { name: "Stop" }).isVisible()).toBe(false)
    expect(await shown()).not.toContain("Generating image")
  }
  await askInNewChat("A picture", call("image_generate", { prompt: "Nothing" }), { text: "On its way" })
  await isOver("Nothing to draw")
  await askInNewChat("Another", call("image_generate", { size: 5 }), { text: "I can't draw that" })
  await isOver("I can't draw that")
  await restart()
  await open("A picture")
  await isOver("Nothing to draw")
  await open("Another")
  await isOver("I can't draw that")
})
