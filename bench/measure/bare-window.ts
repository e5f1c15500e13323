import { join } from "node:path"
import { Browser } from "../../shell/browser/browser.ts"
import { findBrowser } from "../../shell/browser/find-browser.ts"
import { browserFlags } from "../../shell/browser/flags.ts"

/** The browser alone, with the application's own flags: from its start to the first paint of an empty page. */
export async function openBareWindow(home: string): Promise<number> {
  const headless = !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY
  const flags = (startPage: string) =>
    browserFlags({
      profile: join(home, "browser"),
      startPage,
      headless,
      isRoot: process.getuid?.() === 0,
      windowClass: "tessro",
      switches: new Map([["disable-gpu", undefined]]),
    })
  const program = findBrowser(process.env)
  if (!program) throw new Error("There is no browser.")

  const start = performance.now()
  const browser = new Browser({ program, flags, headless, env: { ...process.env, HOME: home } }, "#fcfcfa")
  const { session } = await browser.openPage()
  const painted = new Promise<number>(resolve => {
    session.on("Page.lifecycleEvent", ({ name }) => {
      if (name === "firstPaint") resolve(performance.now() - start)
    })
  })
  // Events that the page has had already are told again.
  await Promise.all([
    session.send("Page.enable"),
    session.send("Page.setLifecycleEventsEnabled", { enabled: true }),
  ])
  const time = await painted
  await browser.close()
  return time
}
