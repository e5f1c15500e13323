import { readFileSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { type Browser, chromium, type Page } from "playwright-core"

/** The window's page, through the debugging port that the browser has noted in its profile. */
export async function connectToWindow(userData: string): Promise<{ browser: Browser; page: Page }> {
  const [port] = readFileSync(join(userData, "browser/DevToolsActivePort"), "utf8").split("\n")
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  for (;;) {
    const pages = browser.contexts().flatMap(context => context.pages())
    const page = pages.find(page => page.url().startsWith("https:"))
    if (page) return { browser, page }
    await wait(25)
  }
}
