import { basename } from "node:path"

const defaultName = "attachment"
const maxInputLength = 640
const maxNameLength = 160

/**
 * Control characters, and those that change the writing direction. A name could use them to look like another: "a",
 * U+202E and "gpj.exe" are shown as "aexe.jpg".
 */
const misleadingCharacters = /[\p{Cc}\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/gu

/** Returns a name that can be shown: without folders and misleading characters, and not too long. */
export function sanitizeDisplayName(name: unknown, fallback: string): string {
  const given = typeof name === "string" && name.trim() ? name : fallback
  const lastSegment = given.replaceAll("\\", "/").split("/").at(-1)!
  const clean = lastSegment
    .slice(0, maxInputLength)
    .replace(misleadingCharacters, " ")
    .replace(/\s+/g, " ")
    .trim()
  return clean.slice(0, maxNameLength) || defaultName
}

export function attachmentNameFromUri(uri: unknown): string {
  if (typeof uri !== "string") return defaultName
  const withoutQuery = basename(uri.replace(/[?#].*$/s, "")) || defaultName
  const url = /^(https?|file):/i.test(uri) && URL.parse(uri)
  if (!url) return withoutQuery
  try {
    return decodeURIComponent(url.pathname.split("/").at(-1)!) || url.host || withoutQuery
  } catch {
    return withoutQuery
  }
}
