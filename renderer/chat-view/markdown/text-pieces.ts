import { addressesFor } from "./blocks/addresses.ts"
import { type IndependentBlocks, independentBlocks } from "./blocks/independent-blocks.ts"
import { showSources } from "./blocks/sources.ts"
import { keepNestedCode } from "./rules/nested-code.ts"

/** About as high as a list of rows expects one to be. */
const pieceLength = 300

export interface TextPiece {
  text: string
  /** Names of addresses that it uses and that are told in other pieces. */
  addresses: string
  /** Footnotes: while the text grows, it goes on above them. */
  isNotes?: boolean
}

/** Cuts a long text into pieces of which each is a row of its own. While a text grows, only the last one changes. */
export const textPieces = (text: string): TextPiece[] =>
  text.length > pieceLength ? cut(independentBlocks(text)) : [{ text, addresses: "" }]

/** Of what an agent writes. A file is cut as Markdown has it. */
export function answerPieces(answer: string): TextPiece[] {
  const text = keepNestedCode(answer)
  return text.includes("]:") ? cut(showSources(independentBlocks(text))) : textPieces(text)
}

function cut({ blocks, addresses, notes }: IndependentBlocks): TextPiece[] {
  const pieces = joinBlocks(blocks).map(
    (piece): TextPiece => ({ text: piece, addresses: addressesFor(piece, addresses) }),
  )
  if (notes) pieces.push({ text: notes, addresses: addressesFor(notes, addresses), isNotes: true })
  return pieces
}

interface Joined {
  text: string
  /** The blocks up to its end. */
  blockCount: number
}

/** The text that was cut last. While it grows, most of it is still the same. */
let last: { blocks: readonly string[]; joined: Joined[] } = { blocks: [], joined: [] }

/** Short blocks make a piece together. */
function joinBlocks(blocks: readonly string[]): string[] {
  const firstOther = blocks.findIndex((block, index) => block !== last.blocks[index])
  const same = firstOther < 0 ? blocks.length : firstOther
  // The last piece of all may have been too short.
  const joined = last.joined.slice(0, -1).filter(({ blockCount }) => blockCount <= same)
  let start = joined.at(-1)?.blockCount ?? 0
  let length = 0
  for (let index = start; index < blocks.length; index++) {
    length += blocks[index]!.length
    if (length < pieceLength && index < blocks.length - 1) continue
    joined.push({ text: blocks.slice(start, index + 1).join(""), blockCount: index + 1 })
    start = index + 1
    length = 0
  }
  last = { blocks, joined }
  return joined.map(({ text }) => text)
}
