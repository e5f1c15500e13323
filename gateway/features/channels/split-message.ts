/** Splits a text into a first piece that fits into one message, and the rest. */
export function splitMessage(text: string, maxLength: number): [piece: string, rest: string] {
  if (text.length <= maxLength) return [text, ""]
  const start = text.slice(0, maxLength)
  // Ignores breaks in the first half, which would only lead to more pieces.
  const end = ["\n\n", "\n", " "].map(mark => start.lastIndexOf(mark)).find(index => index > maxLength / 2)
  const isHalfCharacter = /[\uD800-\uDBFF]$/.test(start)
  const length = end ?? (isHalfCharacter ? maxLength - 1 : maxLength)
  return [text.slice(0, length).trimEnd(), text.slice(length).trimStart()]
}
