/*
 * Goes through a fixed series of clicks in a home with 4000 chats, and notes the longest task of
 * the page for each step. The steps share one page and build on each other, so their order
 * matters: the first unfolds the older chats, which the last folds again, and a folder is folded
 * and then unfolded. Thus each round begins with the list as the round before found it, apart from
 * new names and questions.
 */
import { mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { startApplication } from "../tests/start-application.ts"
import { spread } from "./measure/compare.ts"
import { writeManyChats } from "./measure/many-chats.ts"
import { watchPage } from "./measure/smoothness.ts"

export const name = "Clicks in the list of chats after some years"

const runs = 5
const chats = 4000
/** Milliseconds. Some of the work comes after the click. */
const settleMs = 500

export async function run(): Promise<string> {
  const home = mkdtempSync(join(tmpdir(), "tessro-bench-"))
  writeManyChats(home, chats)
  const control = join(home, "control.json")
  writeFileSync(control, JSON.stringify({ turns: [[{ text: "Hello" }]] }))
  const application = await startApplication(home, { BRANTLIX_TEST_CONTROL: control })
  const { page } = application
  const older = page.getByTestId("session-bucket-toggle-older").first()
  const folder = page.getByTestId(/^workspace-session-group-toggle/).first()
  // Locators are looked up anew at each use, so a number means the row that is in that place at
  // that moment.
  const rows = page.locator("li[data-entry] > button")
  const input = page.getByTestId("chat-composer-input")

  const steps: [what: string, step: (run: number) => Promise<unknown>][] = [
    ["unfolding the older ones", () => older.click()],
    ["folding a folder", () => folder.click()],
    ["unfolding it", () => folder.click()],
    ["another chat", run => rows.nth(run + 1).click()],
    [
      "a new name",
      async run => {
        // The double click has to leave the focus in the field for the name, because the keys go
        // to whatever has the focus.
        await rows.nth(1).dblclick()
        await page.keyboard.type(`Name ${run}`)
        await page.keyboard.press("Enter")
      },
    ],
    [
      "a question that brings an old chat to the top",
      async run => {
        // Takes another row in each round. When the chat from row 100 moves to the top, the rows
        // above it move down by one and row 101 stays in place, so the next round meets a chat
        // without a "Hello". In a chat that had one, the wait below could end too early.
        await rows.nth(100 + run).click()
        await input.fill("Hi")
        await input.press("Enter")
        await page.getByText("Hello", { exact: true }).waitFor()
        // The list is updated with a delay.
        await page.waitForTimeout(2000)
      },
    ],
    ["folding the older ones", () => older.click()],
  ]
  // A `Map` keeps the order of insertion, so the report lists the steps in the order of their
  // clicks.
  const longest = new Map(steps.map(([what]) => [what, [] as number[]]))
  try {
    await rows.first().waitFor()
    for (let run = 0; run < runs; run++) {
      for (const [what, step] of steps) {
        // The pause is inside the watched work, so that tasks which follow the click count as
        // well.
        const { longestTask } = await watchPage(page, async () => {
          await step(run)
          await page.waitForTimeout(settleMs)
        })
        longest.get(what)!.push(longestTask)
      }
    }
  } finally {
    await application.quit()
  }
  const lines = [...longest].map(([what, times]) => `${what}: ${spread(times)} ms`)
  return ["the longest task of the page (should be at most 250 ms; 0: under 50 ms)", ...lines].join("\n")
}
