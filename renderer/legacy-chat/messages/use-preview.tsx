import { type ReactNode, useState } from "react"
import { MediaLightbox } from "../media/lightbox.tsx"
import type { MediaSource } from "../media/media-source.ts"

interface Previewed {
  kind: "image" | "video"
  media: MediaSource
}

/**
 * Returns a function that shows an image or video above the whole window, and the `preview` that the caller must
 * render.
 */
export function usePreview(): { open: (previewed: Previewed) => void; preview: ReactNode } {
  const [previewed, open] = useState<Previewed>()
  return { open, preview: previewed && <MediaLightbox {...previewed} onClose={() => open(undefined)} /> }
}
