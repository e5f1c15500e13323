import type { ReactNode } from "react"
import { ForeignPicture } from "../markdown/foreign-picture.tsx"
import { useIsHeldBack } from "../markdown/wanted-addresses.ts"
import type { MediaSource } from "./media-source.ts"

/** Draws what asks the address for something only once that may be. */
export function WhenWanted({
  media: { src, waits = false },
  children,
}: {
  media: MediaSource
  children: ReactNode
}) {
  return useIsHeldBack(src, waits) ? <ForeignPicture address={src} /> : children
}
