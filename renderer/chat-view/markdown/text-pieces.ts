import { type IndependentBlocks, independentBlocks } from "./blocks/independent-blocks.ts"
import { linkDefinitionsFor } from "./blocks/link-definitions.ts"
import { showSources } from "./blocks/sources.ts"
import { keepNestedCode } from "./rules/nested-code.ts"

/** Characters. Such a piece is about as high as a virtual list estimates for a row. */
const pieceLength = 300

export interface TextPiece {
  text: string
  /** The link definitions that this piece uses and that are in other pieces. */
  linkDefinitions: string
  /** Whether these are the footnotes. While the text grows, it continues above them. */
  isNotes?: boolean
}

/**
 * Splits a long text into pieces, each of which is a row in a virtual list. While a text grows, only the last piece
 * changes.
 */
export const textPieces = (text: string): TextPiece[] =>
  text.length > pieceLength ? cut(independentBlocks(text)) : [{ text, linkDefinitions: "" }]

/** Splits an agent's reply, which shows its sources and can nest code blocks, unlike a Markdown file. */
export function replyPieces(reply: string): TextPiece[] {
  const text = keepNestedCode(reply)
  return text.includes("]:") ? cut(showSources(independentBlocks(text))) : textPieces(text)
}

function cut({ blocks, linkDefinitions, notes }: IndependentBlocks): TextPiece[] {
  const pieces = joinBlocks(blocks).map(
    (piece): TextPiece => ({ text: piece, linkDefinitions: linkDefinitionsFor(piece, linkDefinitions) }),
  )
  if (notes)
    pieces.push({ text: notes, linkDefinitions: linkDefinitionsFor(notes, linkDefinitions), isNotes: true })
  return pieces
}

interface Joined {
  text: string
  /** The number of blocks from the start of the text to the end of this piece. */
  blockCount: number
}

/** Caches the text that was split last: while it grows, most of it stays the same. */
let lastSplit: { blocks: readonly string[]; joined: Joined[] } = { blocks: [], joined: [] }

/** Joins short blocks to longer pieces. */
function joinBlocks(blocks: readonly string[]): string[] {
  const firstOther = blocks.findIndex((block, index) => block !== lastSplit.blocks[index])
  const same = firstOther < 0 ? blocks.length : firstOther
  // The last piece of all may have been too short, so it is joined again.
  const joined = lastSplit.joined.slice(0, -1).filter(({ blockCount }) => blockCount <= same)
  let start = joined.at(-1)?.blockCount ?? 0
  let length = 0
  for (let index = start; index < blocks.length; index++) {
    length += blocks[index]!.length
    if (length < pieceLength && index < blocks.length - 1) continue
    joined.push({ text: blocks.slice(start, index + 1).join(""), blockCount: index + 1 })
    start = index + 1
    length = 0
  }
  lastSplit = { blocks, joined }
  return joined.map(({ text }) => text)
}
