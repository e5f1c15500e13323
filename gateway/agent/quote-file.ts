import { readFileSync, statSync } from "node:fs"
import { cutMiddle } from "../tools/cut-middle.ts"

const longestFile = 32 * 1024

/** In a form that nobody has filled in: its heading, and names with nothing behind them. */
const saysNothing = (line: string) => /^(# [A-Z]+\.md - .*|- \*\*[^*]*:\*\*)?\s*$/.test(line)

/** A file as part of the instructions; "" when there is none, or nothing in it. */
export function quoteFile(path: string, shownAs = path): string {
  try {
    // Others can put a pipe into a shared folder, and all chats would wait for its end.
    if (!statSync(path).isFile()) return ""
    const text = readFileSync(path, "utf8").trim()
    if (text.split("\n").every(saysNothing)) return ""
    return `<file path="${shownAs}">\n${cutMiddle(keepWithin("file", text), longestFile)}\n</file>`
  } catch {
    return ""
  }
}

/** With the end of its own frame in it a text could go on as if it were ours: notes can hold other people's words. */
export const keepWithin = (frame: string, text: string) => text.replaceAll(`</${frame}>`, `< /${frame}>`)
