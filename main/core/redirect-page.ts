import { existsSync, rmSync } from "node:fs"
import { dirname, join } from "node:path"
import { pathToFileURL } from "node:url"
import { app } from "#shell"
import { isOnNetworkDrive } from "./files/network-drives.ts"
import { writeFileAtomicSync } from "./files/write-file-atomic.ts"
import { logger } from "./logger.ts"

/** Milliseconds. The browser may have to start first. */
const lifetimeMs = 60_000

/**
 * A sandboxed browser can read the downloads folder, but often nothing else, and never hidden folders. If the downloads
 * are on a network drive that doesn't respond, each access would freeze the application, even at its start.
 */
const possiblePaths = () =>
  ["Downloads", ""]
    .map(folder => join(app.getPath("home"), folder, "tessro-opens-gateway.html"))
    .filter(path => !isOnNetworkDrive(path))

let removalTimer: NodeJS.Timeout | undefined

/**
 * Writes a small page that redirects to a URL with a secret, and returns the page's own URL. Every user of the machine
 * can read the browser's arguments, but only the owner can read the page.
 */
export function writeRedirectPage(address: string): string {
  const path = possiblePaths().find(place => existsSync(dirname(place)))!
  const target = address.replaceAll("&", "&amp;")
  // An archive that was unpacked among the downloads can have left a link there, and its target would be overwritten.
  removeRedirectPage()
  writeFileAtomicSync(path, `<!doctype html><meta http-equiv="refresh" content="0;url=${target}">\n`)
  removalTimer = setTimeout(removeRedirectPage, lifetimeMs).unref()
  return pathToFileURL(path).href
}

export function removeRedirectPage(): void {
  clearTimeout(removalTimer)
  try {
    for (const place of possiblePaths()) rmSync(place, { force: true })
  } catch (error) {
    logger.warn("The redirect page could not be removed:", error)
  }
}
