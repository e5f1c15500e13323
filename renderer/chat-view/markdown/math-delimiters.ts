/** Fenced blocks, also one that is still being written, and code within one line. */
const code = /(`{3,})[^`\n]*\n[\s\S]*?(?:^[ \t>]*\1`*[ \t]*$|(?![\s\S]))|(`+)[^`\n]*\2/gm

export function outsideCode(text: string, change: (piece: string) => string): string {
  let changed = ""
  let end = 0
  for (const { 0: found, index } of text.matchAll(code)) {
    changed += change(text.slice(end, index)) + found
    end = index + found.length
  }
  return changed + change(text.slice(end))
}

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
    piece.replace(
      /(?<![\\$])\$(\s(?:\\.|[^\\$\n])*|(?:\\.|[^\\$\n])+(?<!\s))\$(?![\d$])/g,
      (whole, formula: string) => (formula.includes("\\$") ? `$$ ${formula} $$` : whole),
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
