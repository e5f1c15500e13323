import type { CancellableEvent, GuestContents } from "../../../shell/types.ts"
import { logger } from "../../core/logger.ts"
import type { WebBrowserGuestRegistry } from "./guest-registry.ts"
import { isCanonicalLocalHtmlUrl } from "./is-canonical.ts"

/** Links lead nowhere here, so they don't look like links. */
const plainLinks = `a, area {
  color: inherit !important;
  cursor: inherit !important;
  pointer-events: none !important;
  text-decoration: none !important;
}`

/** The guest shows the file that it was given, whatever its page tries. */
export function keepGuestInPlace(guest: GuestContents, registry: WebBrowserGuestRegistry): void {
  const first = guest.getURL()
  let document = isCanonicalLocalHtmlUrl(first) ? first : undefined
  let isRestoring = false
  /** A page that makes its change again, as slides do at their start, would load for ever. */
  let hasRestored = false

  const block = (event: CancellableEvent, url: string) => {
    logger.warn(`[WebBrowser] Blocked guest navigation to ${url}`)
    event.preventDefault()
  }
  const restore = (url: string) => {
    if (!document || url === document || hasRestored || registry.current() !== guest) return
    hasRestored = true
    isRestoring = true
    const wanted = document
    logger.warn(`[WebBrowser] Reverting in-page navigation to ${url}`)
    guest
      .loadURL(wanted)
      .catch(error => {
        if (isOvertaken(error)) return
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
      if (!isRestoring) hasRestored = false
    } else restore(url)
  })
  guest.on("did-navigate-in-page", restore)
  guest.on("did-finish-load", () => {
    guest
      .insertCSS(plainLinks)
      .catch(error => logger.warn("[WebBrowser] Failed to neutralize HTML links:", error))
  })
  guest.setWindowOpenHandler(({ url }) => {
    logger.warn(`[WebBrowser] Blocked popup target ${url}`)
    return { action: "deny" }
  })
}

/** By a newer load. */
export const isOvertaken = (error: unknown): boolean => {
  const { code, errno } = (error ?? {}) as { code?: unknown; errno?: unknown }
  return code === "ERR_ABORTED" && errno === -3
}
