import { join } from "node:path"
import { Browser, type BrowserCommand } from "../../shell/browser/browser.ts"
import { hasDisplay } from "../../shell/browser/display.ts"
import { findBrowser } from "../../shell/browser/find-browser.ts"
import { browserFlags, windowFlags } from "../../shell/browser/flags.ts"

/**
 * Returns the milliseconds from the start of the browser alone, with the application's flags, to the first paint of an
 * empty page.
 */
export async function timeBareWindow(home: string): Promise<number> {
  const program = findBrowser(process.env)
  if (!program) throw new Error("There is no browser.")
  const headless = !hasDisplay(process.env)
  const profile = join(home, "browser")
  const window = { profile, isRoot: process.getuid?.() === 0 }
  const switches = new Map([["disable-gpu", undefined]])
  const command: BrowserCommand = {
    program,
    profile,
    browserFlags: startPage => browserFlags({ ...window, startPage, headless, switches }),
    windowFlags: startPage => windowFlags({ ...window, startPage }),
    headless,
    env: { ...process.env, HOME: home },
  }

  const start = performance.now()
  const browser = new Browser(command, "#fcfcfa")
  const { session } = await browser.openPage()
  const painted = new Promise<number>(resolve => {
    session.on("Page.lifecycleEvent", ({ name }) => {
      if (name === "firstPaint") resolve(performance.now() - start)
    })
  })
  // After these commands, the browser repeats its earlier events.
  await Promise.all([
    session.send("Page.enable"),
    session.send("Page.setLifecycleEventsEnabled", { enabled: true }),
  ])
  const time = await painted
  await browser.close()
  return time
}
