// The replacements are functions, since "$$" in a replacement text stands for a single dollar.

/** Turns "\[ … \]" and "\( … \)" into the dollars that Markdown knows. */
const withDollars = (piece: string) =>
  piece
    .replace(/\\\[([\s\S]*?)\\\]/g, (_, formula: string) => `\n$$\n${formula.trim()}\n$$\n`)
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

/**
 * Puts the double dollars of a formula on lines of their own if it has a line to itself. Otherwise, Markdown would
 * typeset it like a formula within a sentence.
 */
const displayOnOwnLine = (piece: string) =>
  piece.replace(/^ {0,3}\$\$([^$\n]+)\$\$[ \t]*$/gm, (_, formula: string) => `$$\n${formula.trim()}\n$$`)

/** Rewrites formulas so that Markdown recognises them. `remarkDollars` then rejects what isn't one. */
export const writeFormulas = (piece: string) => displayOnOwnLine(protectAmounts(withDollars(piece)))
