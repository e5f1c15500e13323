import type { ReactNode } from "react"
import { ForeignMedia } from "../markdown/foreign-media.tsx"
import { useIsHeldBack } from "../markdown/wanted-addresses.ts"
import type { MediaSource } from "./media-source.ts"

/** Draws what asks the address for something only once that may be. */
export function WhenWanted({
  media: { src, mimeType, waits = false },
  children,
}: {
  media: MediaSource
  children: ReactNode
}) {
  return useIsHeldBack(src, waits) ? <ForeignMedia address={src} mimeType={mimeType} /> : children
}
