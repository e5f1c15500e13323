/*
 * Measures the page in a window of its own process, which serves made-up chats instead of a
 * gateway's. Commands to that process set the number of chats or send the events of a reply, and
 * the browser's counters tell how long the page has worked. Each round draws 20, 100 and 1000
 * chats and streams a reply with the fewest and the most. The results are ratios, which depend
 * less on the speed of the machine than times do.
 */
import { fork } from "node:child_process"
import { once } from "node:events"
import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import type { CDPSession, Page } from "playwright-core"
import { connectToWindow } from "../tests/connect-to-window.ts"
import { spread } from "./measure/compare.ts"
import type { SidebarCommand } from "./measure/sidebar-window.ts"

export const name = "The sidebar with many chats"

const runs = 5
const events = 500
/** Milliseconds. The page requests the chats at most this often. */
const pauseMs = 1300

export async function run(): Promise<string> {
  const home = mkdtempSync(join(tmpdir(), "tessro-bench-"))
  const userData = join(home, "data")
  // Empty `execArgv` keeps the child from inheriting the Node flags of this process.
  const application = fork(join(import.meta.dirname, "measure/sidebar-window.ts"), {
    env: { ...process.env, HOME: home, TESSRO_USER_DATA_DIR: userData },
    execArgv: [],
  })
  // The process answers each command with one message that doesn't say which command it belongs
  // to. So commands must be sent one at a time.
  const sendCommand = async (command: SidebarCommand) => {
    application.send(command)
    await once(application, "message")
  }
  try {
    // The first message says that the window is ready. It has to be taken here, or the first
    // command would mistake it for its answer.
    await once(application, "message")
    const { page } = await connectToWindow(userData)
    const session = await page.context().newCDPSession(page)
    await session.send("Performance.enable")

    /** Returns how many milliseconds the page works until it shows so many chats. */
    const draw = async (chats: number) => {
      // Begins with an empty list and a fresh page, so that all rows have to be drawn, whatever
      // the last round left.
      await sendCommand({ chats: 0 })
      await page.reload()
      await page.getByTestId("sidebar").waitFor()
      // Lets the pause after the page's first request run out, which would otherwise delay the one
      // that is measured.
      await wait(pauseMs)
      const before = await metric(session, "TaskDuration")
      await sendCommand({ chats })
      await expectRows(page, chats)
      // Some work may follow the last row, and it should count too.
      await wait(300)
      return (await metric(session, "TaskDuration")) - before
    }
    const stream = async () => {
      // Starts a new record. `draw` has reloaded the page before, so no observer of an earlier
      // round is left.
      await watchRows(page)
      const before = await metric(session, "ScriptDuration")
      await sendCommand({ events })
      // The answer comes when the last event is sent, which is before the page has dealt with it.
      await wait(1500)
      return (await metric(session, "ScriptDuration")) - before
    }

    const times = { few: [] as number[], many: [] as number[], calm: [] as number[], busy: [] as number[] }
    const redrawn = new Set<string>()
    for (let count = 0; count < runs; count++) {
      await draw(20)
      times.calm.push(await stream())
      times.few.push(await draw(100))
      times.many.push(await draw(1000))
      times.busy.push(await stream())
      // Rows are known by their text, so a chat that is redrawn in several rounds counts once as
      // long as its text stays the same.
      for (const row of await changedRows(page)) redrawn.add(row)
    }
    // Divides round by round: 900 ms and 100 ms of the same round give 9.
    const ratio = (a: number[], b: number[]) => spread(a.map((time, index) => time / b[index]!))
    return [
      `drawing 1,000 chats ${spread(times.many)} ms, 100 chats ${spread(times.few)} ms: ${ratio(times.many, times.few)} times as long (at most 10)`,
      `${events} events with 1,000 chats ${spread(times.busy)} ms of script, with 20 chats ${spread(times.calm)} ms: ${ratio(times.busy, times.calm)} times as long (at most 2)`,
      `rows redrawn by them: ${redrawn.size} (at most that chat's own)`,
    ].join("\n")
  } finally {
    application.kill("SIGKILL")
    // The killed process may take a moment to disappear, and removing the folder can fail until
    // then: hence the retries.
    rmSync(home, { recursive: true, force: true, maxRetries: 50 })
  }
}

async function metric(session: CDPSession, name: string): Promise<number> {
  const { metrics } = await session.send("Performance.getMetrics")
  // The browser reports a running total in seconds, so callers subtract two readings: 0.25 s and
  // 0.75 s give 500 ms.
  return metrics.find(metric => metric.name === name)!.value * 1000
}

async function expectRows(page: Page, count: number): Promise<void> {
  // Waiting for at least this many is enough, since `draw` begins with none.
  while ((await page.locator("li[data-entry]").count()) < count) await wait(20)
}

/** Records each row of the list that changes, moves, or is added or removed. */
const watchRows = (page: Page) =>
  page.evaluate(`
    globalThis.changedRows = new Set()
    const note = node => {
      const row = (node.closest ? node : node.parentElement)?.closest("li")
      if (row) changedRows.add(row.textContent)
    }
    new MutationObserver(changes => {
      for (const { target, addedNodes, removedNodes } of changes) {
        for (const node of [target, ...addedNodes, ...removedNodes]) note(node)
      }
    }).observe(document.querySelector('[data-testid="session-history"]'), {
      subtree: true,
      childList: true,
      attributes: true,
      characterData: true,
    })`)

/**
 * Spreads the set within the page, because an array can be passed back as it is.
 */
const changedRows = (page: Page) => page.evaluate<string[]>("[...changedRows]")
