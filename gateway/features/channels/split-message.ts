/** The first piece of a text that a service takes as one message, and the rest of it. */
export function cutAtParagraphs(text: string, longest: number): [piece: string, rest: string] {
  if (text.length <= longest) return [text, ""]
  const start = text.slice(0, longest)
  // A piece shorter than half would only make more of them.
  const end = ["\n\n", "\n", " "].map(mark => start.lastIndexOf(mark)).find(index => index > longest / 2)
  const isHalfCharacter = /[\uD800-\uDBFF]$/.test(start)
  const length = end ?? (isHalfCharacter ? longest - 1 : longest)
  return [text.slice(0, length).trimEnd(), text.slice(length).trimStart()]
}
