import { extractMessageText } from "../../chat-state/message-text/display-text.ts"
import { extractImages } from "../../chat-state/message-text/extract-images.ts"
import { isHiddenMessage, isToolResultRole } from "../../chat-state/message-text/visibility.ts"
import { hasImageContent, isAssistant } from "../../chat-state/turn-outcome.ts"
import type { ChatMessage } from "../../chat-state/types.ts"
import { hasRunStatus } from "../../chat-view/execution-graph/run-status.ts"
import type { PreviewFile } from "../../files/preview-file.ts"
import { filesElsewhere } from "../messages/deduplicate-files.ts"
import { messageRows, replyKey } from "./message-rows.ts"
import { isRepeatedMedia } from "./repeated-media.ts"
import {
  type KeyedContent,
  type MessageContent,
  messageKey,
  noteRows,
  type TurnRow,
  withMark,
} from "./row-content.ts"
import { type GroupOfTurn, replyTextOverride } from "./run-group.ts"
import type { PageTurn } from "./split-turns.ts"

/** Whether a message has anything to show in a row of its own. */
function hasRow(messages: readonly ChatMessage[], index: number, isShownInSteps: boolean): boolean {
  const message = messages[index]!
  if (isToolResultRole(message.role) || isRepeatedMedia(messages, index)) return false
  const isSaid = !isShownInSteps && !isHiddenMessage(message) && extractMessageText(message).trim() !== ""
  if (isSaid || hasImageContent(message) || extractImages(message).length > 0) return true
  return !isShownInSteps && !isHiddenMessage(message) && (message._attachedFiles?.length ?? 0) > 0
}

/** Returns a function that returns a unique key for each message of a turn. Two of them can have the same id. */
function replyKeys() {
  const ids = new Set<string>()
  return (message: ChatMessage, position: number): string => {
    const { id } = message
    if (!id || ids.has(id)) return messageKey(message, position)
    ids.add(id)
    return replyKey(id)
  }
}

/** Returns the rows above the first prompt. */
export function leadingRows(messages: readonly ChatMessage[]): TurnRow[] {
  const isInTurn = true
  const keyOf = replyKeys()
  return withMark(
    messages.flatMap((message, position) =>
      hasRow(messages, position, false)
        ? messageRows(keyOf(message, position), { kind: "message", message, position, isInTurn })
        : [],
    ),
  )
}

const elsewhereCache = new WeakMap<PageTurn, { files: readonly PreviewFile[]; elsewhere: string[][] }>()

/** Returns the same lists while a reply streams in, since a message re-renders when it gets another one. */
function filesElsewhereOf(turn: PageTurn, files: readonly PreviewFile[]): string[][] {
  const known = elsewhereCache.get(turn)
  if (known?.files === files) return known.elsewhere
  const changedPaths = files.map(({ filePath }) => filePath)
  const elsewhere = filesElsewhere([turn.prompt, ...turn.replies], changedPaths)
  elsewhereCache.set(turn, { files, elsewhere })
  return elsewhere
}

/** Returns the rows of a turn. `live` are those of the reply in progress. */
export function turnRows(
  turn: PageTurn,
  { group, shownInSteps }: GroupOfTurn,
  files: readonly PreviewFile[],
  live: readonly KeyedContent[] = [],
): TurnRow[] {
  const { prompt, replies } = turn
  const messages = [prompt, ...replies]
  const elsewhere = filesElsewhereOf(turn, files)
  const rows: KeyedContent[] = []
  const keyOf = replyKeys()
  for (const [index, message] of replies.entries()) {
    const position = index + 1
    const isShownInSteps = shownInSteps.has(message)
    rows.push(...noteRows(message))
    if (!hasRow(messages, position, isShownInSteps)) continue
    const text =
      replyTextOverride(message, group) ?? (isAssistant(message) ? extractMessageText(message) : undefined)
    const content: MessageContent = {
      kind: "message",
      message,
      position,
      text,
      isShownInSteps,
      isInterim: group?.isActive && message !== group.reply,
      isInTurn: true,
      filesElsewhere: elsewhere[position],
    }
    rows.push(...messageRows(keyOf(message, position), content))
  }
  rows.push(...live)

  const asked: KeyedContent = [
    messageKey(prompt, 0),
    { kind: "message", message: prompt, position: 0, isInTurn: false },
  ]
  const hasGraph = group && (group.steps.length > 0 || hasRunStatus(group.run))
  const graph: KeyedContent = [
    `graph:${turn.key}`,
    { kind: "graph", turnKey: turn.key, group: hasGraph ? group : undefined, files },
  ]
  // The graph has a row from the start: if a row is inserted between others, these disappear for a moment.
  const hasGraphRow = hasGraph || files.length > 0 || rows.length > 0
  return withMark([asked, ...(hasGraphRow ? [graph] : []), ...rows])
}
