import { existsSync } from "node:fs"
import { truncateMiddle } from "../tools/truncate-middle.ts"
import { readText } from "../tools/untrusted-text.ts"

/** Characters. */
const maxFileLength = 32 * 1024

/** Matches the lines of a template that nobody has filled in, such as `# USER.md - About You` and `- **Name:**`. */
const isUnfilled = (line: string) => /^(# [A-Z]+\.md - .*|- \*\*[^*]*:\*\*)?$/.test(line.trimEnd())

/** The agent says so to the user, who may have set such a link, and wouldn't know why their text has no effect. */
const ignored =
  "(This file is ignored: it is no ordinary text, or a link to something other than a text in Markdown (.md). " +
  "Tell the user, who may not know.)"

/** Quotes a file for the system prompt. Returns "" if it is missing or an empty template. */
export function quoteFile(path: string, shownAs = path): string {
  try {
    const text = truncateMiddle((readText(path) ?? (existsSync(path) ? ignored : "")).trim(), maxFileLength)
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
