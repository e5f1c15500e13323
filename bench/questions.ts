import { mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { startApplication } from "../tests/start-application.ts"
import { spread } from "./measure/compare.ts"
import { writeManyChats } from "./measure/many-chats.ts"

export const name = "From a prompt to its reply, after some years and on the first day"

const runs = 12
const chats = 4000

/** Measures the time from the Enter key until the reply is shown. The model takes no time. */
async function timePrompts(prepare: (home: string) => void) {
  const home = mkdtempSync(join(tmpdir(), "tessro-bench-"))
  prepare(home)
  const control = join(home, "control.json")
  writeFileSync(control, JSON.stringify({ turns: [[{ text: "Hello" }]] }))
  const application = await startApplication(home, { BRANTLIX_TEST_CONTROL: control })
  const { page } = application
  const input = page.getByTestId("chat-composer-input")
  const replies = page.getByTestId("acp-assistant-message")
  const ask = async (count: number) => {
    await input.fill("Hi")
    const begun = performance.now()
    await input.press("Enter")
    await replies.nth(count).waitFor()
    const time = performance.now() - begun
    // Waits until the list of chats is written, and the page has requested it.
    await page.waitForTimeout(1200)
    return time
  }
  const times = { first: [] as number[], second: [] as number[] }
  try {
    for (let run = -1; run < runs; run++) {
      await page.getByTestId("sidebar-new-chat").click()
      await replies.first().waitFor({ state: "detached" })
      const [first, second] = [await ask(0), await ask(1)]
      // The first chat doesn't count: it loads the gateway's modules.
      if (run < 0) continue
      times.first.push(first)
      times.second.push(second)
    }
  } finally {
    await application.quit()
  }
  return times
}

export async function run(): Promise<string> {
  const few = await timePrompts(() => {})
  const many = await timePrompts(home => writeManyChats(home, chats))
  // Compares the shortest times, since any other work of the machine only adds to them.
  const tell = (which: "first" | "second") =>
    `questions: the ${which} of a chat with ${chats} others ` +
    `${(Math.min(...many[which]) / Math.min(...few[which])).toFixed(2)} times as long as in a new home (at most 2): ` +
    `${spread(many[which])} ms against ${spread(few[which])} ms`
  return `${tell("first")}\n${tell("second")}`
}
