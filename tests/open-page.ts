import { fileURLToPath } from "node:url"
import { chromium, type Page } from "playwright-core"
import { createServer } from "vite"
import { findBrowser } from "../shell/browser/find-browser.ts"

/** Opens one of the page's documents in a browser, with the fake bridge in place of the application. */
export async function openPage(path: string): Promise<{ page: Page; close: () => Promise<void> }> {
  const server = await createServer({
    configFile: fileURLToPath(new URL("../renderer/vite.config.ts", import.meta.url)),
    logLevel: "error",
    server: { port: 0 },
  })
  await server.listen()
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    args: process.getuid?.() === 0 ? ["--no-sandbox"] : [],
  })
  const page = await browser.newPage()
  await page.goto(new URL(path, server.resolvedUrls!.local[0]).href)
  return {
    page,
    async close() {
      await browser.close()
      await server.close()
    },
  }
}
