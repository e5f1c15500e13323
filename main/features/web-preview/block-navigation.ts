import type { CancellableEvent, GuestContents } from "../../../shell/types.ts"
import { logger } from "../../core/logger.ts"
import type { WebBrowserGuestRegistry } from "./guest-registry.ts"
import { isCanonicalLocalHtmlUrl } from "./is-canonical.ts"

/** Links are blocked here, so they must not look like links. */
const plainLinks = `a, area {
  color: inherit !important;
  cursor: inherit !important;
  pointer-events: none !important;
  text-decoration: none !important;
}`

/** An HTML file can try to navigate any number of times, to URLs of any length. */
const maxWarnings = 20
const maxLoggedUrlLength = 200

/** Keeps a guest on the HTML file that it was given, whatever that file tries. */
export function blockGuestNavigation(guest: GuestContents, registry: WebBrowserGuestRegistry): void {
  const first = guest.getURL()
  let document = isCanonicalLocalHtmlUrl(first) ? first : undefined
  let isRestoring = false
  /**
   * Set after the first restore. A file that changes its URL at each start, as slides do, would otherwise load for
   * ever.
   */
  let hasRestored = false

  let warnings = 0

  const warn = (what: string, url: string) => {
    if (++warnings <= maxWarnings) logger.warn(`[WebBrowser] ${what} ${url.slice(0, maxLoggedUrlLength)}`)
  }
  const block = (event: CancellableEvent, url: string) => {
    warn("Blocked guest navigation to", url)
    event.preventDefault()
  }
  const restore = (url: string) => {
    if (!document || url === document || hasRestored || registry.current() !== guest) return
    hasRestored = true
    isRestoring = true
    const wanted = document
    warn("Reverting in-page navigation to", url)
    guest
      .loadURL(wanted)
      .catch(error => {
        if (isLoadReplaced(error)) return
        hasRestored = false
        logger.warn(`[WebBrowser] Failed to restore local HTML preview ${wanted}:`, error)
      })
      .finally(() => {
        isRestoring = false
      })
  }

  guest.on("will-navigate", block)
  guest.on("will-frame-navigate", block)
  guest.on("did-start-navigation", url => {
    if (!isCanonicalLocalHtmlUrl(url)) guest.stop()
  })
  guest.on("did-navigate", url => {
    if (url === "about:blank") {
      document = undefined
      hasRestored = false
      registry.clearDocumentRoot(guest)
    } else if (isCanonicalLocalHtmlUrl(url)) {
      document = url
      if (isRestoring) return
      hasRestored = false
      warnings = 0
    } else restore(url)
  })
  guest.on("did-navigate-in-page", restore)
  guest.on("did-finish-load", () => {
    guest
      .insertCSS(plainLinks)
      .catch(error => logger.warn("[WebBrowser] Failed to neutralize HTML links:", error))
  })
  guest.setWindowOpenHandler(({ url }) => {
    warn("Blocked popup target", url)
    return { action: "deny" }
  })
}

/** Whether a newer load has replaced this one. */
export const isLoadReplaced = (error: unknown): boolean => {
  const { code, errno } = (error ?? {}) as { code?: unknown; errno?: unknown }
  return code === "ERR_ABORTED" && errno === -3
}
