/*
 * Lets a page embed nothing but the HTML preview, by checking each attachment twice. The request
 * is judged by its attributes before a guest exists, and the guest by its type and session once it
 * is there. `isExpected` links the two events, and the registry hears of the begin and then of
 * either completion or cancellation.
 */
import { previewPartition } from "../../../common/web-preview.ts"
import type { GuestContents, Session, WebContents } from "../../../shell/types.ts"
import { logger } from "../../core/logger.ts"
import { blockGuestNavigation } from "./block-navigation.ts"
import type { WebBrowserGuestRegistry } from "./guest-registry.ts"

interface GuardOptions {
  session: Session
  registry: WebBrowserGuestRegistry
}

/** Rejects embedded contents other than HTML previews. Returns a function that removes this guard. */
export function installWebviewGuard(page: WebContents, { session, registry }: GuardOptions): () => void {
  let isExpected = false

  const onAttachRequest: Parameters<typeof page.on<"will-attach-webview">>[1] = (event, attributes) => {
    // The attributes come first, so a refused request never begins an attachment in the registry.
    if (isHarmless(attributes) && registry.beginAttachment()) {
      isExpected = true
      return
    }
    logger.warn("[WebBrowser] Rejected webview attachment")
    event.preventDefault()
  }
  const onAttached = (guest: GuestContents) => {
    if (!isExpected) return
    isExpected = false
    if (guest.getType() !== "webview" || guest.session !== session) {
      logger.warn("[WebBrowser] Rejected attached guest with unexpected type or session")
      registry.cancelAttachment()
      return
    }
    registry.completeAttachment(guest)
    if (registry.current() === guest) blockGuestNavigation(guest, registry)
  }

  page.on("will-attach-webview", onAttachRequest)
  page.on("did-attach-webview", onAttached)
  return () => {
    page.off("will-attach-webview", onAttachRequest)
    page.off("did-attach-webview", onAttached)
    // A request accepted but not yet attached would otherwise stay begun in the registry.
    if (isExpected) registry.cancelAttachment()
    isExpected = false
  }
}

/**
 * The mere presence of `allowpopups` or `preload` counts, whatever its value.
 */
function isHarmless({ partition, src, ...others }: Record<string, string>): boolean {
  return (
    partition === previewPartition &&
    src === "about:blank" &&
    !("allowpopups" in others) &&
    !("preload" in others)
  )
}
