// The replacements are functions: in a text a double dollar would mean a single one.

/** Turns "\[ … \]" and "\( … \)" into the dollars that Markdown knows. */
const withDollars = (piece: string) =>
  piece
    .replace(/\\\[([\s\S]*?)\\\]/g, (_, formula: string) => `\n$$\n${formula.trim()}\n$$\n`)
    .replace(/\\\(([\s\S]*?)\\\)/g, (_, formula: string) => `$${formula.trim()}$`)

/** Between single dollars, Markdown takes the one of an amount for the end of the formula: "$P = \$250$". */
const keepAmounts = (piece: string) =>
  piece.replace(
    /(?<![\\$])\$(\s(?:\\.|[^\\$\n])*|(?:\\.|[^\\$\n])+(?<!\s))\$(?![\d$])/g,
    (whole, formula: string) => (formula.includes("\\$") ? `$$ ${formula} $$` : whole),
  )

/** A formula between double dollars that has a line to itself: Markdown would set it like one among words. */
const displayLonely = (piece: string) =>
  piece.replace(/^ {0,3}\$\$([^$\n]+)\$\$[ \t]*$/gm, (_, formula: string) => `$$\n${formula.trim()}\n$$`)

/** Formulas as Markdown reads them. */
export const writeFormulas = (piece: string) => displayLonely(keepAmounts(withDollars(piece)))
