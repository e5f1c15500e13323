import { basename } from "node:path"

const noName = "attachment"
const longestInput = 640
const longestName = 160

/**
 * Control characters, and those that change the writing direction. A name could use them to look like another: "a",
 * U+202E and "gpj.exe" are shown as "aexe.jpg".
 */
const unseen = /[\p{Cc}\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/gu

export function sanitizeDisplayName(name: unknown, fallback: string): string {
  const given = typeof name === "string" && name.trim() ? name : fallback
  const lastSegment = given.replaceAll("\\", "/").split("/").at(-1)!
  const clean = lastSegment.slice(0, longestInput).replace(unseen, " ").replace(/\s+/g, " ").trim()
  return clean.slice(0, longestName) || noName
}

export function attachmentNameFromUri(uri: unknown): string {
  if (typeof uri !== "string") return noName
  const withoutQuery = basename(uri.replace(/[?#].*$/s, "")) || noName
  const url = /^(https?|file):/i.test(uri) && URL.parse(uri)
  if (!url) return withoutQuery
  try {
    return decodeURIComponent(url.pathname.split("/").at(-1)!) || url.host || withoutQuery
  } catch {
    return withoutQuery
  }
}
