import { isPlainText } from "./dollars.ts"

/**
 * What a formula consists of: neither code, nor the marks of another formula. A backslash belongs to the character that
 * follows it, as in the amount "\$5".
 */
const character = String.raw`\\[^()[\]]|[^\\$\n\x60]|\x60(?![^\n\x60]*\x60)`
const newline = String.raw`\n(?![ \t\r>]*\n)`
const paragraph = String.raw`(?:${character}|${newline}|\$(?!\$))+`
/** Only a formula whose first mark ends its line can have empty lines. */
const paragraphs = String.raw`[ \t\r]*\n(?:${character}|\n|\$(?!\$))*`
/** After empty lines, the last mark begins its line. That of "Pizza: $$" doesn't belong to the "Sushi: $$" above it. */
const display = String.raw`(?:${paragraph}|${paragraphs}\n[ \t\r>]*)`
const dollars = String.raw`(?<!(?<!\\)\$)\$\$(?!\$)`
/** Leaves the escaped brackets of a link such as "[\[1\]](https://…)". */
const bracket = String.raw`(?<!\[)\\\[`

const formula = new RegExp(
  [
    String.raw`${dollars}${display}\$\$(?!\$)`,
    String.raw`${bracket}${display}\\\]`,
    String.raw`(?<!(?<!\\)\$)\$(?!\$)(?:${character}|${newline})+\$(?!\$)`,
    String.raw`\\\((?!\s*\\\))(?:${character}|${newline}|\$)+\\\)`,
  ].join("|"),
  "y",
)
/** Leaves an escaped bracket, such as "\[1]". */
const unfinishedFormula = new RegExp(
  String.raw`(?:${dollars}|${bracket}(?![^[(]*\]))(?:${paragraph}|${paragraphs})?\\?$`,
  "y",
)
/** Code, or characters up to where the next formula or code can begin. */
const otherText = /(`+)[^`\n]*\1|[^$\\`\n]+|\\?./y

/** Returns what a pattern finds at this position, or an empty text. */
function match(pattern: RegExp, text: string, position: number): string {
  pattern.lastIndex = position
  return pattern.exec(text)?.[0] ?? ""
}

export interface FoundFormula {
  type: "formula" | "displayFormula" | "unfinishedFormula"
  start: number
  end: number
}

/** Finds a formula that begins at this position. */
export function findFormula(text: string, start: number): FoundFormula | undefined {
  const found = match(formula, text, start)
  const end = start + found.length
  if (!found || isPlainText(text, start, end)) return
  return { type: found.startsWith("\\[") ? "displayFormula" : "formula", start, end }
}

/**
 * Finds a formula that has a line of its own, or several lines. It can follow a text in its first line, as in
 * "We get: $$" and "We get: \[ x \]".
 */
export function findDisplayFormula(
  text: string,
  lineStart: number,
  isGrowing: boolean,
): FoundFormula | undefined {
  const lineEnd = lineStart + match(/.*/y, text, lineStart).length
  // Leaves the rows of tables, two of which can have "$$" as prices.
  if (!/^(?!\|).*(?:\$\$|\\\[)/.test(text.slice(lineStart, lineEnd))) return
  let start = lineStart
  while (start < lineEnd) {
    const found = findFormula(text, start)
    if (found && match(/\$\$|\\\[/y, text, start)) {
      const end = found.end + match(/[.,;:]?[ \t]*/y, text, found.end).length
      // After a text, "$$x$$" stays in its line.
      const endsLine = end === lineEnd && (start === lineStart || found.type === "displayFormula")
      if (endsLine || found.end > lineEnd) return { type: "displayFormula", start, end }
    }
    const unfinished = isGrowing && !found ? match(unfinishedFormula, text, start) : ""
    // Without LaTeX, the dollars can be a price, as in "Sushi: $$".
    if (unfinished && (start === lineStart || /^(?:\\\[|.*\n)[\s\S]*[\\^{]/.test(unfinished))) {
      // Excludes a last line that has only its indent yet: the parser takes that for a part of the list or quotation.
      return { type: "unfinishedFormula", start, end: text.replace(/\n[ \t>]*$/, "").length }
    }
    start = found?.end ?? start + match(otherText, text, start).length
  }
}
