/** Fenced blocks, and code within one line. */
const code = /(```[\s\S]*?```|`[^`\n]*`)/

/** Turns "\[ … \]" and "\( … \)" into the dollars that Markdown knows, except in code. */
export function normalizeMathDelimiters(text: string): string {
  if (!text.includes("\\(") && !text.includes("\\[")) return text
  return text
    .split(code)
    .map((piece, index) => (index % 2 ? piece : withDollars(piece)))
    .join("")
}

// Replaced by functions: in a replacement text a double dollar means a single one.
const withDollars = (piece: string) =>
  piece
    .replace(/\\\[([\s\S]*?)\\\]/g, (_, formula: string) => `\n$$\n${formula.trim()}\n$$\n`)
    .replace(/\\\(([\s\S]*?)\\\)/g, (_, formula: string) => `$${formula}$`)
