import { extractMessageText } from "../../chat-state/message-text/display-text.ts"
import { isAssistant } from "../../chat-state/turn-outcome.ts"
import type { ChatMessage } from "../../chat-state/types.ts"
import { replyPieces, type TextPiece } from "../../chat-view/markdown/text-pieces.ts"
import type { KeyedContent, MessageContent } from "./row-content.ts"

/**
 * Returns the key of a reply's row. It stays the same while the reply is written, when it is complete, and when its
 * prompt is loaded later.
 */
export const replyKey = (id: string | undefined) => `reply/${id}`

const pieceCache = new WeakMap<ChatMessage, { text: string; pieces: TextPiece[] }>()

function piecesOf(message: ChatMessage, text: string): TextPiece[] {
  const known = pieceCache.get(message)
  if (known?.text === text) return known.pieces
  const pieces = replyPieces(text)
  pieceCache.set(message, { text, pieces })
  return pieces
}

/** Splits a long text into several rows. The last one also has whatever else belongs to the message. */
export function messageRows(key: string, content: MessageContent): KeyedContent[] {
  const { message, isShownInSteps, isStreaming = false } = content
  const text = isShownInSteps || !isAssistant(message) ? "" : (content.text ?? extractMessageText(message))
  const pieces = piecesOf(message, text)
  if (pieces.length < 2 && pieces[0]?.text === text) return [[key, content]]
  const growing = isStreaming ? pieces.findLastIndex(({ isNotes }) => !isNotes) : -1
  const shown = pieces.map(({ text, linkDefinitions }, index) => ({
    text,
    linkDefinitions,
    isContinued: index > 0,
  }))
  return [
    ...shown
      .slice(0, -1)
      .map(
        (piece, index): KeyedContent => [
          `${key}/${index}`,
          { kind: "text", isGrowing: index === growing, ...piece },
        ],
      ),
    [key, { ...content, lastPiece: shown.at(-1)! }],
  ]
}
