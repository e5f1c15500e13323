import { mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { longChat } from "../renderer/dev/sample-chats.ts"
import { startApplication } from "../tests/start-application.ts"
import { writeChats } from "../tests/write-chats.ts"
import { spread } from "./measure/compare.ts"
import { longReply, streamAndType } from "./measure/long-reply.ts"
import { timeChatOpening } from "./measure/open-chat.ts"
import { scrollThrough } from "./measure/scroll-through.ts"
import { describeSmoothness, measureSmoothness, type Smoothness, watchPage } from "./measure/smoothness.ts"

export const name = "The chat page with a long chat"

const runs = 3
const chats = { short: 50, long: 5000 }

export async function run(): Promise<string> {
  const home = mkdtempSync(join(tmpdir(), "tessro-bench-"))
  const control = join(home, "control.json")
  writeChats(home, ...Object.entries(chats).map(([name, items]) => longChat(`agent:main:${name}`, items)))
  const replyWith = (kilobytes: number, seconds: number) =>
    writeFileSync(control, JSON.stringify({ turns: [longReply(kilobytes, seconds)] }))
  replyWith(100, 20)
  const application = await startApplication(home, { BRANTLIX_TEST_CONTROL: control })
  const { page } = application
  const lines: string[] = []
  const measure = async (what: string, work: () => Promise<unknown>) =>
    lines.push(await measureSmoothness(page, what, work, runs))
  try {
    await page.getByTestId("acp-chat-timeline").waitFor({ timeout: 60_000 })
    const folded = page.getByTestId("session-history").locator("button[aria-expanded=false]")
    while (await folded.count()) await folded.first().click()
    // The long chat was used last, so it is open.
    const times = { short: [] as number[], long: [] as number[] }
    const results = { short: [] as Smoothness[], long: [] as Smoothness[] }
    for (let count = 0; count < runs; count++) {
      for (const chat of ["short", "long"] as const) {
        const open = async () => times[chat].push(await timeChatOpening(page, `agent:main:${chat}`))
        results[chat].push(await watchPage(page, open))
      }
    }
    for (const chat of ["short", "long"] as const) {
      const time = `${spread(times[chat])} ms from the click to the chat's end`
      lines.push(describeSmoothness(`opening ${chats[chat]} items, ${time}`, results[chat]))
    }
    await measure("scrolling to the start and back", () => scrollThrough(page))
    await measure("to the first question and back", () => visitFirstPrompt(page))
    for (const place of ["at the end", "scrolled up"]) {
      await measure(`a reply of 100 KB, ${place}, while typing`, () =>
        streamAndType(page, place === "scrolled up"),
      )
    }
    replyWith(300, 30)
    await measure("a reply of 300 KB, while typing", () => streamAndType(page, false))
  } finally {
    await application.quit()
  }
  return lines.join("\n")
}

async function visitFirstPrompt(page: Page): Promise<void> {
  const directory = page.locator("button[aria-label='Question directory']")
  await directory.click()
  await page.getByTestId("chat-question-directory").locator("button").first().click()
  await page.getByTestId("chat-scroll-to-latest").click()
  await directory.click()
}
