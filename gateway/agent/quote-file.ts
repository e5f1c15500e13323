import { truncateMiddle } from "../tools/truncate-middle.ts"
import { readText } from "../tools/untrusted-text.ts"

/** Characters. */
const maxFileLength = 32 * 1024

/** Matches the lines of a template that nobody has filled in, such as `# USER.md - About You` and `- **Name:**`. */
const isUnfilled = (line: string) => /^(# [A-Z]+\.md - .*|- \*\*[^*]*:\*\*)?\s*$/.test(line)

/** Quotes a file for the system prompt. Returns "" if it is missing or an empty template. */
export function quoteFile(path: string, shownAs = path): string {
  try {
    const text = truncateMiddle((readText(path) ?? "").trim(), maxFileLength)
    if (text.split("\n").every(isUnfilled)) return ""
    return `<file path="${shownAs}">\n${escapeClosingTag("file", text)}\n</file>`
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
