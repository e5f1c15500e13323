import { readFileSync, statSync } from "node:fs"
import { leadsToText } from "../tools/paths.ts"
import { truncateMiddle } from "../tools/truncate-middle.ts"

/** Characters. */
const maxFileLength = 32 * 1024

/** Matches the lines of a template that nobody has filled in, such as `# USER.md - About You` and `- **Name:**`. */
const isUnfilled = (line: string) => /^(# [A-Z]+\.md - .*|- \*\*[^*]*:\*\*)?\s*$/.test(line)

/** Quotes a file for the system prompt. Returns "" if it is missing or an empty template. */
export function quoteFile(path: string, shownAs = path): string {
  try {
    // Reading a pipe, which others can put into a shared folder, would block all chats.
    if (!statSync(path).isFile() || !leadsToText(path)) return ""
    const text = readFileSync(path, "utf8").trim()
    if (text.split("\n").every(isUnfilled)) return ""
    return `<file path="${shownAs}">\n${truncateMiddle(escapeClosingTag("file", text), maxFileLength)}\n</file>`
  } catch {
    return ""
  }
}

/**
 * Breaks closing tags inside a text, which could otherwise pose as our instructions (prompt injection): notes can
 * contain other people's words.
 */
export const escapeClosingTag = (frame: string, text: string) =>
  text.replaceAll(`</${frame}>`, `< /${frame}>`)
