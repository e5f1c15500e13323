const fenceStart = /^\s*(`{3,}(?=[^`]*$)|~{3,})/
const formulaStart = /^ {0,3}(?:(\$\$)|\\\[)\s*$/
const listItem = /^(?:[-+*]|\d{1,9}[.)])(?:\s|$)/

/**
 * Splits a text where Markdown certainly begins a new block, so that a growing text changes only its last piece. Where
 * that is uncertain, such as in a list with empty lines, the piece stays whole.
 */
export function splitBlocks(text: string): string[] {
  const blocks: string[] = []
  let blockStart = 0
  let lineStart = 0
  let isAfterBlank = false
  let isList = false
  let ends: ((line: string) => boolean) | undefined

  while (lineStart < text.length) {
    const newline = text.indexOf("\n", lineStart)
    const lineEnd = newline < 0 ? text.length : newline
    const line = text.slice(lineStart, lineEnd)
    const isBlank = line.trim() === ""

    if (ends) {
      if (ends(line)) ends = undefined
    } else if (!isBlank) {
      const isItem = listItem.test(line)
      const begins = isAfterBlank && !/^\s/.test(line) && !(isList && isItem)
      if (begins) {
        blocks.push(text.slice(blockStart, lineStart))
        blockStart = lineStart
      }
      if (begins || lineStart === 0) isList = isItem
      else if (isItem) isList = true
      ends = endOfVerbatim(line)
    }
    isAfterBlank = isBlank && !ends
    lineStart = lineEnd + 1
  }
  if (blockStart < text.length) blocks.push(text.slice(blockStart))
  return blocks
}

/** Returns a function that recognises the end of the code block or formula that this line begins, if any. */
function endOfVerbatim(line: string): ((line: string) => boolean) | undefined {
  const fence = fenceStart.exec(line)?.[1]
  if (fence) return next => next.trim().length >= fence.length && next.trim().replaceAll(fence[0]!, "") === ""
  const formula = formulaStart.exec(line)
  if (formula) return next => next.includes(formula[1] ?? "\\]")
}
