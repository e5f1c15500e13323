/** Splits a text into a first piece that fits into one message, and the rest. */
export function splitMessage(text: string, longest: number): [piece: string, rest: string] {
  if (text.length <= longest) return [text, ""]
  const start = text.slice(0, longest)
  // Ignores breaks in the first half, which would only lead to more pieces.
  const end = ["\n\n", "\n", " "].map(mark => start.lastIndexOf(mark)).find(index => index > longest / 2)
  const isHalfCharacter = /[\uD800-\uDBFF]$/.test(start)
  const length = end ?? (isHalfCharacter ? longest - 1 : longest)
  return [text.slice(0, length).trimEnd(), text.slice(length).trimStart()]
}
