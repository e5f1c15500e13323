import { isSvgTooLarge } from "../../../common/svg-size.ts"

const shownSource = /^(?:https?:\/\/|blob:|file:|data:image\/[a-z\d.+-]+;base64,)/i

/** Returns an image's URL if the page may show the image, or undefined. */
export function imageSource(source: unknown): string | undefined {
  const url = typeof source === "string" ? source.trim() : ""
  return shownSource.test(url) && !isHeavyDrawing(url) ? url : undefined
}

/** Files are checked when the main process reads them. */
function isHeavyDrawing(url: string): boolean {
  if (!/^data:image\/svg/i.test(url)) return false
  try {
    return isSvgTooLarge(atob(decodeURIComponent(url.slice(url.indexOf(",") + 1))))
  } catch {
    return true
  }
}
