import { markdownImage } from "../files/markdown-images.ts"
import { withoutAnnouncedFiles } from "../files/path-scanners.ts"
import { tidyLines } from "./tidy-lines.ts"

/** Removes the files that an agent hands over, and local images, from its text: they are shown as cards. */
export const stripMediaReferences = (text: string): string =>
  text &&
  tidyLines(
    withoutAnnouncedFiles(text).replace(
      markdownImage,
      (image, _alt: string, bracketed?: string, plain?: string) =>
        isLocalMediaUrl(bracketed ?? plain ?? "") ? "" : image,
    ),
  )

/** Whether only this machine or its gateway can open a URL. */
export function isLocalMediaUrl(value: string): boolean {
  const url = value.trim()
  if (!url) return true
  if (/^(?:data:|https?:\/\/)/i.test(url)) return false
  if (/^(?:[a-z]:[/\\]|file:\/\/|~?\/)/i.test(url) || url.includes(".brantlix/media/")) return true
  const hasScheme = /^[a-z][a-z\d+.-]*:/i.test(url)
  return !hasScheme && isImageUrl(url)
}

export const isImageUrl = (url: string): boolean =>
  /\.(?:png|jpe?g|gif|webp|bmp|avif|svg)(?:[?#].*)?$/is.test(url)
