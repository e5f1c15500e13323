import { isAssistant } from "../../chat-state/turn-outcome.ts"
import type { ChatMessage, Note, StreamingToolRecord } from "../../chat-state/types.ts"
import type { PreviewFile } from "../../files/preview-file.ts"
import type { RunGroup } from "./run-group.ts"

export type Indicator = "activity" | "image" | "typing"

export type RowContent =
  | {
      kind: "message"
      message: ChatMessage
      /** Its place among the messages of the turn, the question being 0. Nothing for one that is being written. */
      place?: number
      /** What it says; nothing for one of the user's. */
      text?: string
      /** Its text stands among the steps. */
      isTold?: boolean
      /** Said on the way to the answer, while the agent is still at work. */
      isPassing?: boolean
      /** Below a question, where the steps are drawn. */
      isInTurn: boolean
      filesElsewhere?: readonly string[]
      /** What stands before it is in rows of its own. */
      lastPiece?: LastPiece
      isStreaming?: boolean
      tools?: readonly StreamingToolRecord[]
    }
  | ({ kind: "text"; isGrowing: boolean } & LastPiece)
  | { kind: "note"; note: Note }
  | { kind: "graph"; turnKey: string; group?: RunGroup; files: readonly PreviewFile[] }
  | { kind: "indicator"; indicator: Indicator }

interface LastPiece {
  text: string
  addresses: string
  isContinued: boolean
}

export interface TurnRow {
  key: string
  isUser: boolean
  /** The first row of what the agent has to say. */
  hasMark: boolean
  content: RowContent
}

export const messageKey = ({ _renderKey, _turnKey, id }: ChatMessage, index: number): string =>
  _renderKey ?? `${_turnKey ?? "legacy"}:${id ?? `msg-${index}`}`

/** The lines above a message that say so, mostly none. */
export function noteRows({
  id,
  afterSummary,
  missedPictures,
  littleRoom,
  onlyTalks,
}: ChatMessage): KeyedContent[] {
  const notes: Note[] = []
  if (afterSummary) notes.push("summedUp")
  if (missedPictures) notes.push("missedPictures")
  if (littleRoom) notes.push("littleRoom")
  if (onlyTalks) notes.push("onlyTalks")
  return notes.map(note => [`${note}/${id}`, { kind: "note", note }])
}

export type MessageContent = Extract<RowContent, { kind: "message" }>
export type KeyedContent = [key: string, content: RowContent]

/** Gives each row its side, and the first of the agent's the mark. */
export function withMark(contents: readonly KeyedContent[], isAnswerBegun = false): TurnRow[] {
  let isMarked = isAnswerBegun
  return contents.map(([key, content]) => {
    const isUser = content.kind === "message" && !isAssistant(content.message)
    const hasMark = !isUser && !isMarked
    if (hasMark) isMarked = true
    return { key, isUser, hasMark, content }
  })
}
