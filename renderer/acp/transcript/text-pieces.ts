import { normalizeMathDelimiters } from "../../chat-view/markdown/math-delimiters.ts"
import { independentBlocks } from "../../chat-view/markdown/split-blocks.ts"
import type { AcpMarkdownPart } from "../timeline/types.ts"

/** About as high as the list expects a row to be. */
const pieceLength = 300

const known = new WeakMap<AcpMarkdownPart, string[]>()

/** Cuts a long text into pieces of which each is a row of its own. While a text grows, only the last one changes. */
export function textPieces(part: AcpMarkdownPart): string[] {
  if (part.text.length <= pieceLength) return [part.text]
  const cut = known.get(part)
  if (cut) return cut
  const pieces: string[] = []
  let length = 0
  let blocks: string[] = []
  for (const block of independentBlocks(normalizeMathDelimiters(part.text))) {
    blocks.push(block)
    length += block.length
    if (length < pieceLength) continue
    pieces.push(blocks.join("\n\n"))
    blocks = []
    length = 0
  }
  if (blocks.length > 0) pieces.push(blocks.join("\n\n"))
  known.set(part, pieces)
  return pieces
}
