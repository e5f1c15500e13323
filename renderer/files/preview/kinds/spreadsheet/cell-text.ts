/** Returns "A" for 0, and "AA" for 26. */
export function columnLetters(index: number): string {
  const before = index >= 26 ? columnLetters(Math.floor(index / 26) - 1) : ""
  return before + String.fromCharCode(65 + (index % 26))
}

/** Returns the text that a cell shows. */
export function cellText(value: unknown): string {
  if (value === null || value === undefined) return ""
  if (typeof value === "boolean") return value ? "TRUE" : "FALSE"
  if (typeof value !== "number" || Number.isInteger(value)) return String(value)
  // With six digits alone, a concentration of 3.2E-9 would be 0.
  const notation = Math.abs(value) < 0.0001 ? "scientific" : "standard"
  return value.toLocaleString(undefined, { maximumFractionDigits: 6, notation })
}
