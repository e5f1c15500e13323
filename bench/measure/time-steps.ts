import type { Page } from "playwright-core"
import { spread } from "./compare.ts"
import { describeLongestTask, watchPage } from "./smoothness.ts"

const runs = 5
/** Milliseconds. Some responses arrive after the page has shown the result. */
const settleMs = 500

/** `measure` runs a step several times. `lines` says how long that took, and whether the page was blocked. */
export function timeSteps(page: Page) {
  const lines: string[] = []
  async function measure(what: string, work: () => Promise<unknown>, before?: () => Promise<unknown>) {
    const times: number[] = []
    let longest = 0
    for (let run = 0; run < runs; run++) {
      await before?.()
      const { longestTask } = await watchPage(page, async () => {
        const begun = performance.now()
        await work()
        times.push(performance.now() - begun)
        await page.waitForTimeout(settleMs)
      })
      longest = Math.max(longest, longestTask)
    }
    lines.push(`${what}: ${spread(times)} ms, ${describeLongestTask(longest)}`)
  }
  return { lines, measure }
}
