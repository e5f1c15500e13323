import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { longChat } from "../renderer/dev/sample-chats.ts"
import { startApplication } from "../tests/start-application.ts"
import { writeChats } from "../tests/write-chats.ts"
import { longReply, streamAndType } from "./measure/long-reply.ts"
import { scrollThrough } from "./measure/scroll-through.ts"
import { measureSmoothness } from "./measure/smoothness.ts"

export const name = "The legacy chat page with 1,000 messages"

const messages = 1000

export async function run(): Promise<string> {
  const home = mkdtempSync(join(tmpdir(), "tessro-bench-"))
  const control = join(home, "control.json")
  const settings = join(home, ".config/tessro")
  writeChats(home, longChat("agent:main:long", messages))
  mkdirSync(settings, { recursive: true })
  writeFileSync(join(settings, "settings.json"), '{ "chatRuntime": "legacy" }')
  writeFileSync(control, JSON.stringify({ turns: [longReply(100, 20)] }))

  const application = await startApplication(home, { BRANTLIX_TEST_CONTROL: control })
  const { page } = application
  const lines: string[] = []
  const measure = async (what: string, work: () => Promise<unknown>, runs?: number) =>
    lines.push(await measureSmoothness(page, what, work, runs))
  try {
    await page.locator("[id^=chat-message-]").first().waitFor({ timeout: 60_000 })
    await measure("loading the earlier messages", () => loadAll(page), 1)
    await measure("scrolling to the start and back", () => scrollThrough(page))
    await measure("a reply of 100 KB, at the end, while typing", () => streamAndType(page, false))
    await measure("a reply of 100 KB, scrolled up, while typing", () => streamAndType(page, true))
    await measure("scrolling through all of it", () => scrollThrough(page))
  } finally {
    await application.quit()
  }
  return lines.join("\n")
}

/** Loads as much of the chat as the page allows: 1,000 messages, 200 at a time. */
async function loadAll(page: Page): Promise<void> {
  const view = page.getByTestId("chat-scroll-container")
  const more = page.getByTestId("chat-load-more-history")
  await view.hover()
  for (;;) {
    await page.mouse.wheel(0, -100_000)
    await page.waitForTimeout(300)
    if (!(await more.count())) return
    await more.click({ timeout: 10_000 })
    await page.waitForTimeout(700)
  }
}
