import { addressesFor } from "../../chat-view/markdown/addresses.ts"
import { independentBlocks } from "../../chat-view/markdown/independent-blocks.ts"
import type { AcpMarkdownPart } from "../timeline/types.ts"

/** About as high as the list expects a row to be. */
const pieceLength = 300

export interface TextPiece {
  part: AcpMarkdownPart
  /** Names of addresses that it uses and that are told in other pieces. */
  addresses: string
  /** Footnotes: while the text grows, it goes on above them. */
  isNotes?: boolean
}

const known = new WeakMap<AcpMarkdownPart, TextPiece[]>()

/** Cuts a long text into pieces of which each is a row of its own. While a text grows, only the last one changes. */
export function textPieces(part: AcpMarkdownPart): TextPiece[] {
  if (part.text.length <= pieceLength) return [{ part, addresses: "" }]
  const cut = known.get(part)
  if (cut) return cut
  const { blocks, addresses, notes } = independentBlocks(part.text)
  const pieces = joinBlocks(blocks).map(
    (piece): TextPiece => ({ part: piece, addresses: addressesFor(piece.text, addresses) }),
  )
  if (notes) {
    const part: AcpMarkdownPart = { kind: "markdown", text: notes }
    pieces.push({ part, addresses: addressesFor(notes, addresses), isNotes: true })
  }
  known.set(part, pieces)
  return pieces
}

interface Joined {
  part: AcpMarkdownPart
  /** The blocks up to its end. */
  blockCount: number
}

/** The text that was cut last. While it grows, most of it is still the same. */
let last: { blocks: readonly string[]; joined: Joined[] } = { blocks: [], joined: [] }

/** Short blocks make a piece together. */
function joinBlocks(blocks: readonly string[]): AcpMarkdownPart[] {
  const firstOther = blocks.findIndex((block, index) => block !== last.blocks[index])
  const same = firstOther < 0 ? blocks.length : firstOther
  // The last piece of all may have been too short.
  const joined = last.joined.slice(0, -1).filter(({ blockCount }) => blockCount <= same)
  let start = joined.at(-1)?.blockCount ?? 0
  let length = 0
  for (let index = start; index < blocks.length; index++) {
    length += blocks[index]!.length
    if (length < pieceLength && index < blocks.length - 1) continue
    joined.push({
      part: { kind: "markdown", text: blocks.slice(start, index + 1).join("") },
      blockCount: index + 1,
    })
    start = index + 1
    length = 0
  }
  last = { blocks, joined }
  return joined.map(({ part }) => part)
}
