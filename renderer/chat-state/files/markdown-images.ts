import { fileUrlToPath } from "../../core/file-urls.ts"
import { mimeTypeFromPath } from "./mime-types.ts"
import { type MediaRef, trimTrailingPunctuation } from "./path-scanners.ts"

export type MarkdownImageRef =
  | (MediaRef & { fileName: string })
  | { gatewayUrl: string; mimeType: "image/png"; fileName: string; source: "gateway-media" }

/**
 * Finds `![alt](<my url>)` and `![alt](url "title")`. The groups are the alternative text, the URL in angle brackets,
 * and the URL without them.
 */
export const markdownImage = /!\[([^\]]*)\]\((?:<([^>\n]*)>|([^\s)]*))(?:\s+(?:"[^"]*"|'[^']*'))?\s*\)/g

const imagesOf = (text: string) =>
  Array.from(text.matchAll(markdownImage), ([, alt = "", bracketed, plain]) => ({
    fileName: alt.trim() || "image",
    target: (bracketed ?? plain ?? "").trim(),
  }))

/** Returns the images in a text that are on this machine or its gateway, not on the web. */
export function extractMarkdownImageRefs(text: string): MarkdownImageRef[] {
  const found = new Map<string, MarkdownImageRef>()
  for (const { fileName, target } of imagesOf(text)) {
    const url = fileUrlToPath(target) ?? target
    if (url.startsWith("/api/chat/media/")) {
      if (found.has(url)) continue
      const image = { gatewayUrl: url, mimeType: "image/png", fileName, source: "gateway-media" } as const
      found.set(url, image)
      continue
    }
    const filePath = trimTrailingPunctuation(url)
    if (!filePath || found.has(filePath) || !isLocalImage(filePath)) continue
    found.set(filePath, { filePath, mimeType: mimeTypeFromPath(filePath), fileName })
  }
  return [...found.values()]
}

/** Whether an image's URL is a path: an absolute one like `~/a`, or a relative one like `out/cat.png`. */
const isLocalImage = (path: string) =>
  /^(?:~?\/(?!\/)|[a-z]:[\\/])/i.test(path) ||
  (!/^(?:[a-z][a-z\d+.-]*:|\/\/)/i.test(path) && /\.(?:png|jpe?g|gif|webp|bmp|avif|svg)$/i.test(path))

export const extractMarkdownImageUrls = (text: string): string[] => [
  ...new Set(
    imagesOf(text)
      .map(({ target }) => trimTrailingPunctuation(target))
      .filter(url => /^https?:\/\//i.test(url)),
  ),
]
