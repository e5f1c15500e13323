import { existsSync, readFileSync, rmSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { type Browser, chromium, type Page } from "playwright-core"

/** The browser writes its debugging port into its profile. */
const portFile = (userData: string) => join(userData, "browser/DevToolsActivePort")

/** Whether the application has a window to which a test can connect. */
export function hasWindow(userData: string): boolean {
  const file = portFile(userData)
  return existsSync(file) && readFileSync(file, "utf8").includes("\n")
}

/** Deletes the file with the old port. Until the next window opens, `hasWindow` then returns false. */
export const deletePortFile = (userData: string) => rmSync(portFile(userData), { force: true })

export async function connectToWindow(userData: string): Promise<{ browser: Browser; page: Page }> {
  const [port] = readFileSync(portFile(userData), "utf8").split("\n")
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  for (;;) {
    const pages = browser.contexts().flatMap(context => context.pages())
    const page = pages.find(page => page.url().startsWith("https:"))
    if (page) {
      // The browser may still be loading the page, and rejects commands until then.
      await page.waitForLoadState("domcontentloaded")
      return { browser, page }
    }
    await wait(25)
  }
}
