import { textPieces } from "../../../../chat-view/markdown/text-pieces.ts"

export interface Passage {
  text: string
  /** Names of addresses that it uses and that are told elsewhere. */
  addresses: string
  /** To be shown as it is written. */
  isPlain?: boolean
}

/** A longer block, such as a table of ten thousand rows, would hold up the page for seconds. */
const longestBlock = 50_000

/** Cuts a text into passages that can be drawn one by one. */
export const passagesOf = (text: string): Passage[] =>
  textPieces(text).flatMap(({ text: piece, addresses }): Passage[] =>
    piece.length <= longestBlock
      ? [{ text: piece, addresses }]
      : linesOf(piece).map(text => ({ text, addresses, isPlain: true })),
  )

const linesOf = (text: string) => text.match(/[\s\S]{1,4000}\n|[\s\S]{1,4000}/g) ?? []
