import { chromium, type Page } from "playwright-core"
import { inject } from "vitest"
import { findBrowser } from "../../shell/browser/find-browser.ts"

/** For each step of a test. Playwright's own limit of 30 seconds is too short where many other programs are running. */
const pageTimeoutMs = 60_000

/** Opens one of the page's documents in a browser, with the fake bridge in place of the application. */
export async function openPage(path: string): Promise<{ page: Page; close: () => Promise<void> }> {
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    args: process.getuid?.() === 0 ? ["--no-sandbox"] : [],
  })
  const page = await browser.newPage()
  page.context().setDefaultTimeout(pageTimeoutMs)
  await page.goto(new URL(path, inject("pages")).href)
  return { page, close: () => browser.close() }
}

/** Opens the page again as another user, without anything that is stored. */
export async function openAsNewUser(opened: Page): Promise<Page> {
  const context = await opened.context().browser()!.newContext()
  context.setDefaultTimeout(pageTimeoutMs)
  const page = await context.newPage()
  await page.goto(opened.url())
  return page
}
