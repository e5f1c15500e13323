// The replacements are functions, since "$$" in a replacement text stands for a single dollar.

const listItem = /^( *)(?:[-+*]|\d{1,9}[.)]) {1,4}/
/** Characters. A formula that is further from the start of its list item ends the list. */
const searchedLength = 2000

/**
 * Returns what the next line has to begin with to be in the same list item or quotation as the end of this text.
 * Outside of it, a formula would end the list, and an indented text below the formula would become code.
 */
function lineStartAfter(text: string): string {
  const lines = text.replaceAll("\t", "    ").split("\n").reverse()
  const last = lines[0]!
  const quotation = /^ *>[ >]*/.exec(last)
  if (quotation) return quotation[0]
  const indentation = listItem.test(last) ? Number.POSITIVE_INFINITY : last.search(/\S|$/)
  for (const line of lines) {
    const item = listItem.exec(line)
    if (item && item[1]!.length < indentation) return " ".repeat(item[0].length)
    if (/^\S/.test(line)) break
  }
  return ""
}

/** Turns "\[ … \]" and "\( … \)" into the dollars that Markdown knows. */
const withDollars = (piece: string, before: string) =>
  piece
    // Leaves the escaped brackets of a link such as "[\[1\]](https://…)".
    .replace(/(?<!\[)\\\[([\s\S]*?)\\\]/g, (_, formula: string, position: number) => {
      const preceding = piece.slice(0, position)
      const end = before.slice(-searchedLength) + preceding.slice(-searchedLength)
      const start = lineStartAfter(end.slice(-searchedLength))
      const lines = start.includes(">") ? formula.replace(/^[ \t>]+/gm, "") : formula
      return `\n$$\n${lines.trim()}\n$$\n`.replaceAll("\n", `\n${start}`)
    })
    // Leaves an empty "\( \)": it would become "$$", which can turn all that follows into a formula.
    .replace(/\\\((?!\s*\\\))([\s\S]*?)\\\)/g, (_, formula: string) => `$${formula.trim()}$`)

/**
 * Doubles the dollars of a formula that contains an amount, such as "$P = \$250$": Markdown would take the amount's
 * dollar for the end of the formula.
 */
const protectAmounts = (piece: string) =>
  piece.replace(
    /(?<![\\$])\$(\s(?:\\.|[^\\$\n])*|(?:\\.|[^\\$\n])+(?<!\s))\$(?![\d$])/g,
    (whole, formula: string) => (formula.includes("\\$") ? `$$ ${formula} $$` : whole),
  )

/** Finds a formula of several lines, but not "\nThus ", the text between the ends of two formulas. */
const severalLines = /^[ \t]*\S.*\n|\n[ \t>]*$/

/**
 * Puts the double dollars of a formula on lines of their own if it has several lines, or one without other text.
 * Otherwise, Markdown would typeset "$$x$$" like a formula within a sentence, and take all that follows
 * "$$\begin{aligned}" or "$$, where x is" for the formula.
 */
const displayOnOwnLine = (piece: string) =>
  piece.replace(
    /^([ \t>]*)((?:[-+*]|\d{1,9}[.)])[ \t]+)?\$\$((?:[^$\n]|\n(?![ \t>]*\n))+)\$\$([.,;:]?)[ \t]*(.*)$/gm,
    (found, start: string, marker = "", formula: string, mark: string, rest: string) => {
      if (rest && !severalLines.test(formula)) return found
      const newLine = `\n${start}${" ".repeat(marker.length)}`
      const lines = ["$$", formula.replace(/^[\s>]+|[\s>]+$/g, "") + mark, "$$"]
      return start + marker + (rest ? [...lines, rest] : lines).join(newLine)
    },
  )

/**
 * Escapes dollars that only begin a line of text, as in "$$ is the shell's process ID". Markdown would lose that line,
 * and take all that follows for a formula.
 */
const escapeOpenDollars = (piece: string) =>
  piece.replace(
    /^([ \t>]*(?:(?:[-+*]|\d{1,9}[.)])[ \t]+)?)\$\$(?=[ \t]*[^\s$][^$\n]*$)/gm,
    (_, start: string) => `${start}\\$\\$`,
  )

/**
 * Replaces the bars of a formula in a table: Markdown would take them for the ends of cells. Those of a formula are in
 * pairs or in brackets, as in "|x|" and "P(A|B)", or there is a command, as in "|\psi\rangle". The first dollar follows a
 * space or bar, unlike that of "|5$|a|6$|".
 */
const protectBars = (piece: string) =>
  piece.replace(/^ *\|.*\$.*$/gm, row =>
    row.replace(/(?<=[\s|])\$(?![\s$])[^$]+(?<![\s\\])\$(?![\w$])/g, formula =>
      /\|[^|\s][^|]*\||[({][^|(){}]*\||\\[a-z]/i.test(formula)
        ? formula.replace(/(?<!\\)\|/g, "\\vert{}")
        : formula,
    ),
  )

/**
 * Rewrites formulas so that Markdown recognises them. `remarkDollars` then rejects what isn't one. `before` is the text
 * that precedes the piece.
 */
export const writeFormulas = (piece: string, before: string) =>
  escapeOpenDollars(displayOnOwnLine(protectAmounts(protectBars(withDollars(piece, before)))))
