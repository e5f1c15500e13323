import type { ReactNode } from "react"
import { BlockedMedia } from "../../chat-view/markdown/blocked-media.tsx"
import { useIsHeldBack } from "../../chat-view/markdown/remote-content.ts"
import type { MediaSource } from "./media-source.ts"

/** Renders media from the web only once the user wants to see them, and a placeholder until then. */
export function RemoteMedia({
  media: { src, mimeType, needsConsent = false },
  children,
}: {
  media: MediaSource
  children: ReactNode
}) {
  return useIsHeldBack(src, needsConsent) ? <BlockedMedia url={src} mimeType={mimeType} /> : children
}
