import { existsSync, rmSync } from "node:fs"
import { dirname, join } from "node:path"
import { pathToFileURL } from "node:url"
import { app } from "#shell"
import { writeFileAtomicSync } from "./files/write-file-atomic.ts"
import { logger } from "./logger.ts"

/** The browser may have to start first. */
const lifetimeMs = 60_000

/** A browser in a sandbox of its own can read the downloads, often nothing else, and hidden folders never. */
const places = () =>
  ["Downloads", ""].map(folder => join(app.getPath("home"), folder, "tessro-opens-gateway.html"))

let removal: NodeJS.Timeout | undefined

/**
 * Every user of the machine can read the browser's arguments. An address with a secret comes to it in a small page,
 * which leads there and which its owner alone can read. Answers where that page lies.
 */
export function writeLeadingPage(address: string): string {
  const path = places().find(place => existsSync(dirname(place)))!
  const target = address.replaceAll("&", "&amp;")
  writeFileAtomicSync(path, `<!doctype html><meta http-equiv="refresh" content="0;url=${target}">\n`)
  clearTimeout(removal)
  removal = setTimeout(removeLeadingPage, lifetimeMs).unref()
  return pathToFileURL(path).href
}

export function removeLeadingPage(): void {
  clearTimeout(removal)
  try {
    for (const place of places()) rmSync(place, { force: true })
  } catch (error) {
    logger.warn("The page that led to the gateway's is still there:", error)
  }
}
