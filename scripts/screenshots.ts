/**
 * Takes images of the chat in all states, both themes and two sizes, and writes them to `build/screenshots`. Arguments
 * choose states by a part of their name. "language=ru" chooses another language.
 */

import { mkdirSync, rmSync } from "node:fs"
import { chromium, type Page } from "playwright-core"
import { createServer } from "vite"
import { findBrowser } from "../shell/browser/find-browser.ts"
import { runCommand } from "./command-error.ts"
import { installBrowser } from "./install-browser.ts"
import { inProject } from "./project.ts"

const folder = inProject("build/screenshots")
const sizes = [
  { width: 1280, height: 800 },
  { width: 960, height: 600 },
]
const args = process.argv.slice(2)
const language = args.find(word => word.startsWith("language="))?.split("=")[1] ?? "en"
const wanted = args.filter(word => !word.includes("="))

// In a new clone, no other command may have installed a browser yet.
await runCommand(() => installBrowser())
const server = await createServer({
  configFile: inProject("renderer/vite.config.ts"),
  logLevel: "error",
  server: { port: 0, host: "127.0.0.1", hmr: false },
})
await server.listen()
const address = `${server.resolvedUrls!.local[0]}chat-states.html`
const isRoot = process.getuid?.() === 0
const browser = await chromium.launch({
  executablePath: findBrowser(),
  args: isRoot ? ["--no-sandbox"] : [],
})

/**
 * Opens a state, and presses the button that belongs to it. `buttonToPress`, `comeToRest` and `stateNames` are global
 * names of the page, set in `renderer/dev/chat-states/page.tsx`.
 */
async function open(page: Page, state: string, theme: string): Promise<void> {
  const settle = watchRequests(page)
  await page.goto(`${address}?state=${state}&theme=${theme}&language=${language}#/`)
  await page.getByTestId("chat-page").waitFor()
  await settle()
  const label = await page.evaluate<string | undefined>("buttonToPress")
  if (!label) return
  await page.getByTestId("chat-page").getByRole("button", { name: label }).first().click()
  await settle()
}

/** Returns a function that resolves once the page has received all that it requested, and no longer moves. */
function watchRequests(page: Page): () => Promise<void> {
  let begun = 0
  let ended = 0
  page.on("request", () => begun++)
  page.on("requestfinished", () => ended++)
  page.on("requestfailed", () => ended++)
  return async () => {
    let before: number
    do {
      before = begun
      await page.evaluate("comeToRest()")
    } while (begun > before || ended < begun)
  }
}

const first = await browser.newPage()
await open(first, "empty", "light")
const names = await first.evaluate<string[]>("stateNames")
await first.close()

if (wanted.length === 0) rmSync(folder, { recursive: true, force: true })
mkdirSync(folder, { recursive: true })
const states = names.filter(name => wanted.length === 0 || wanted.some(word => name.includes(word)))
await Promise.all(
  sizes.flatMap(viewport =>
    ["light", "dark"].map(async theme => {
      for (const state of states) {
        // Each state gets a new page: one that shows all states in turn hangs after about forty.
        const page = await browser.newPage({ viewport })
        page.on("pageerror", error => console.error(error))
        await open(page, state, theme).catch(error => {
          console.error(`${state}: ${error.message}`)
          process.exitCode = 1
        })
        await page.screenshot({ path: `${folder}/${state}-${theme}-${viewport.width}.png` })
        await page.close()
      }
    }),
  ),
)
await browser.close()
await server.close()
console.log(`${states.length} states are in ${folder}.`)
process.exit()
