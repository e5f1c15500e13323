/** Finds fenced code blocks, including one that is still being written, and code within a line. */
const code = /(`{3,})[^`\n]*\n[\s\S]*?(?:^[ \t>]*\1`*[ \t]*$|(?![\s\S]))|(`+)[^`\n]*\2/gm

/** Applies `change` to everything in a text except its code. It also gets what precedes the piece. */
export function outsideCode(text: string, change: (piece: string, before: string) => string): string {
  let changed = ""
  let end = 0
  for (const { 0: found, index } of text.matchAll(code)) {
    changed += change(text.slice(end, index), text.slice(0, end)) + found
    end = index + found.length
  }
  return changed + change(text.slice(end), text.slice(0, end))
}
