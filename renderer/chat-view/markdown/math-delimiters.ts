/** Fenced blocks, and code within one line. */
const code = /(```[\s\S]*?```|`[^`\n]*`)/

const outsideCode = (text: string, change: (piece: string) => string) =>
  text
    .split(code)
    .map((piece, index) => (index % 2 ? piece : change(piece)))
    .join("")

// The replacements are functions: in a text a double dollar would mean a single one.

/** Turns "\[ … \]" and "\( … \)" into the dollars that Markdown knows, except in code. */
export function normalizeMathDelimiters(text: string): string {
  if (!text.includes("\\(") && !text.includes("\\[")) return text
  return outsideCode(text, piece =>
    piece
      .replace(/\\\[([\s\S]*?)\\\]/g, (_, formula: string) => `\n$$\n${formula.trim()}\n$$\n`)
      .replace(/\\\(([\s\S]*?)\\\)/g, (_, formula: string) => `$${formula}$`),
  )
}

/** Between single dollars, Markdown takes the one of an amount for the end of the formula: "$P = \$250$". */
export function keepAmounts(text: string): string {
  if (!text.includes("\\$")) return text
  return outsideCode(text, piece =>
    piece.replace(/(?<![\\$])\$((?:\\.|[^\\$\n])+)\$(?![\d$])/g, (whole, formula: string) =>
      formula.includes("\\$") && !/^\S.*\s$/.test(formula) ? `$$ ${formula} $$` : whole,
    ),
  )
}

/** A formula between double dollars that has a line to itself: Markdown would set it like one among words. */
export function displayLonelyFormulas(text: string): string {
  if (!text.includes("$$")) return text
  return outsideCode(text, piece =>
    piece.replace(/^ {0,3}\$\$([^$\n]+)\$\$[ \t]*$/gm, (_, formula: string) => `$$\n${formula.trim()}\n$$`),
  )
}
