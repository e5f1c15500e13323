import { replyPieces, type TextPiece } from "../../chat-view/markdown/text-pieces.ts"
import type { AcpMarkdownPart } from "../timeline/types.ts"

export interface PartPiece extends Omit<TextPiece, "text"> {
  part: AcpMarkdownPart
}

const pieceCache = new WeakMap<AcpMarkdownPart, PartPiece[]>()

/** Splits an agent's text into pieces, one for each row. */
export function partPieces(part: AcpMarkdownPart): PartPiece[] {
  const pieces =
    pieceCache.get(part) ??
    replyPieces(part.text).map(({ text, ...piece }) => ({ part: { kind: "markdown", text }, ...piece }))
  pieceCache.set(part, pieces)
  return pieces
}
