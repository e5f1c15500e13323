/**
 * Completes the last block of a text that is still being written, so that it has its final look from the first line on.
 */

function isInCode(text: string, position: number): boolean {
  const before = text.slice(0, position)
  let fence = ""
  for (const [, marks = "", rest = ""] of before.matchAll(/^[ \t]*(`{3,}|~{3,})(.*)$/gm)) {
    if (!fence) fence = marks
    else if (marks.startsWith(fence) && !rest.trim()) fence = ""
  }
  const line = before.slice(before.lastIndexOf("\n") + 1)
  return fence !== "" || line.split("`").length % 2 === 0
}

/**
 * Closes bold and italic text, code and links whose end hasn't arrived yet. Otherwise, their marks and whole URLs would
 * flash up.
 */
export function closeMarks(block: string): string {
  const start = block.lastIndexOf("\n") + 1
  const line = block.slice(start)
  if (!/[`*[$<-]/.test(line) || /``|~~~/.test(line) || isInCode(block, start)) return block
  const closed = closeItalics(closeBold(removeIncompleteUrl(closeCode(removeIncompleteMarks(line)))))
  // A "-" alone would turn the line above it into a heading.
  return block.slice(0, start) + (/^\s*-\s*$/.test(closed) ? "" : closed)
}

/**
 * Removes an incomplete "<br>" at the end, a backslash, which would escape the marks that are added, and the last
 * dollar of "$12 (or US$": for a moment, everything since the first dollar would be a formula.
 */
const removeIncompleteMarks = (line: string) =>
  line.replace(/(?:<(?:br?\s*\/?)?|\\)$/i, "").replace(/(\$\d[^$]*[^a-z\d\s)}\]'!$])\$$/, "$1")

function closeCode(line: string): string {
  if (line.split("`").length % 2 === 1) return line
  return line.endsWith("`") ? line.slice(0, -1) : `${line}\``
}

/** Masks code and escaped characters, in which marks have no meaning. */
const withoutCode = (line: string) => line.replace(/`[^`]*`|\\./g, code => ".".repeat(code.length))

function removeIncompleteUrl(line: string): string {
  const link = /(?<!\w)(!?\[)([^[\]]*)\]\([^()]*$/.exec(withoutCode(line))
  if (!link) return line
  const [, mark = "", words = ""] = link
  const start = link.index + mark.length
  return line.slice(0, link.index) + (mark === "[" ? line.slice(start, start + words.length) : "")
}

function closeBold(line: string): string {
  const text = withoutCode(line)
  if ((text.match(/\*\*/g)?.length ?? 0) % 2 === 0) return line
  if (text.endsWith("**")) return line.replace(/\*+$/, "")
  // Leaves a power such as "2**10" and an argument such as "f(**options)".
  const isBold = /(?:^|[^\w*(]|(?<!\w)\()\*\*[^\s*](?:(?!\*\*).)*$/.test(text)
  return isBold ? `${line.replace(/\*$/, "").trimEnd()}**` : line
}

function closeItalics(line: string): string {
  const text = withoutCode(line).replace(/\*\*|^\s*\*\s/g, marks => ".".repeat(marks.length))
  const isOpen = text.split("*").length % 2 === 0
  if (isOpen && text.endsWith("*")) return line.slice(0, -1)
  // Other asterisks are multiplication signs, or belong to file names such as "*.jpg".
  return isOpen && /(?:^|[^\w*(]|(?<!\w)\()\*[\p{L}\p{N}"“„«「][^*]*$/u.test(text)
    ? `${line.trimEnd()}*`
    : line
}

/** Adds the second line of a table: without it, the first one would only be text with bars. */
export function completeTableHead(block: string): string {
  const [head = "", separator = "", ...rest] = block.trimEnd().split("\n")
  const isHead = /^\|\s*\S/.test(head) && rest.length === 0 && /^[|\s:-]*$/.test(separator)
  if (!isHead) return block
  const columns = head.replace(/\\\||^\||\|\s*$/g, "").split("|").length
  return `${head}${/\|\s*$/.test(head) ? "" : "|"}\n|${"---|".repeat(columns)}`
}
