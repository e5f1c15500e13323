import { type ReactNode, useState } from "react"
import { MediaLightbox } from "../media/lightbox.tsx"
import type { MediaSource } from "../media/media-source.ts"

interface Previewed {
  kind: "image" | "video"
  media: MediaSource
}

/** Shows a picture or film above the whole window. The caller draws the `preview`. */
export function usePreview(): { open: (previewed: Previewed) => void; preview: ReactNode } {
  const [previewed, open] = useState<Previewed>()
  return { open, preview: previewed && <MediaLightbox {...previewed} onClose={() => open(undefined)} /> }
}
