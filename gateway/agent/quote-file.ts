import { readFileSync } from "node:fs"
import { cutMiddle } from "../tools/cut-middle.ts"

const longestFile = 32 * 1024

/** A file as part of the instructions; "" when there is none. */
export function quoteFile(path: string, shownAs = path): string {
  try {
    const text = readFileSync(path, "utf8").trim()
    return text && `<file path="${shownAs}">\n${cutMiddle(text, longestFile)}\n</file>`
  } catch {
    return ""
  }
}
