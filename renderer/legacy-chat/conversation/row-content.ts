import { isAssistant } from "../../chat-state/turn-outcome.ts"
import type { ChatMessage, Note, StreamingToolRecord } from "../../chat-state/types.ts"
import type { PreviewFile } from "../../files/preview-file.ts"
import type { RunGroup } from "./run-group.ts"

export type Indicator = "activity" | "image" | "typing"

export type RowContent =
  | {
      kind: "message"
      message: ChatMessage
      /**
       * The position among the messages of the turn, where the prompt is 0. Undefined while the message is being
       * written.
       */
      position?: number
      /** Shown instead of the message's own text. */
      text?: string
      /** Whether the steps already show the text. */
      isShownInSteps?: boolean
      /** Set on an interim message while the agent is still working. */
      isInterim?: boolean
      /** Whether the message is part of the reply to a prompt, whose steps show its tool calls. */
      isInTurn: boolean
      filesElsewhere?: readonly string[]
      /** The last piece of a long text. The pieces before it have rows of their own. */
      lastPiece?: ShownPiece
      isStreaming?: boolean
      tools?: readonly StreamingToolRecord[]
    }
  | ({ kind: "text"; isGrowing: boolean } & ShownPiece)
  | { kind: "note"; note: Note }
  | { kind: "graph"; turnKey: string; group?: RunGroup; files: readonly PreviewFile[] }
  | { kind: "indicator"; indicator: Indicator }

interface ShownPiece {
  text: string
  linkDefinitions: string
  isContinued: boolean
}

export interface TurnRow {
  key: string
  isUser: boolean
  /** Whether this is the first row of the agent's reply, which has the agent's mark. */
  hasMark: boolean
  content: RowContent
}

export const messageKey = ({ _renderKey, _turnKey, id }: ChatMessage, index: number): string =>
  _renderKey ?? `${_turnKey ?? "legacy"}:${id ?? `msg-${index}`}`

/** Returns the notes above a message, such as that its model was only sent a summary. Mostly there are none. */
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

/** Assigns each row to the user or the agent, and marks the agent's first row. */
export function withMark(contents: readonly KeyedContent[], hasReplyBegun = false): TurnRow[] {
  let isMarked = hasReplyBegun
  return contents.map(([key, content]) => {
    const isUser = content.kind === "message" && !isAssistant(content.message)
    const hasMark = !isUser && !isMarked
    if (hasMark) isMarked = true
    return { key, isUser, hasMark, content }
  })
}
