import { textPieces } from "../../../../chat-view/markdown/text-pieces.ts"

export interface Passage {
  text: string
  /** Markdown's link definitions ("[name]: https://…") that the passage uses, but which are elsewhere in the text. */
  linkDefinitions: string
  /** Set if the text is shown as it is, not as Markdown. */
  isPlain?: boolean
}

/** Characters. A longer block, such as a table with ten thousand rows, would block the page for seconds. */
const maxBlockLength = 50_000

/** Splits a text into passages that can be rendered one by one. */
export const passagesOf = (text: string): Passage[] =>
  textPieces(text).flatMap(({ text: piece, linkDefinitions }): Passage[] =>
    piece.length <= maxBlockLength
      ? [{ text: piece, linkDefinitions }]
      : linesOf(piece).map(text => ({ text, linkDefinitions, isPlain: true })),
  )

const linesOf = (text: string) => text.match(/[\s\S]{1,4000}\n|[\s\S]{1,4000}/g) ?? []
