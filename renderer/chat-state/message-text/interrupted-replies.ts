import { mergeAttachedFiles } from "../files/attached-files.ts"
import type { ChatMessage, ContentBlock } from "../types.ts"
import { contentBlocks } from "./message-content.ts"
import { hasToolCalls } from "./tool-calls.ts"
import { normalizeRole } from "./visibility.ts"

/**
 * Joins interrupted replies with their continuations. The model's output limit, a lost connection or the gateway's end
 * can interrupt a reply. The agent then continues in another message, but for the user both are one.
 */
export function joinInterruptedReplies(messages: readonly ChatMessage[]): ChatMessage[] {
  const joined: ChatMessage[] = []
  /** The index of the interrupted reply that the next text continues. */
  let interruptedIndex: number | undefined
  for (const message of messages) {
    if (hasText(message)) {
      const index = interruptedIndex ?? joined.length
      joined[index] =
        interruptedIndex === undefined ? message : joinReplies(joined[interruptedIndex]!, message)
      interruptedIndex = canBeContinued(message) ? index : undefined
    } else {
      joined.push(message)
      if (!isSkipped(message)) interruptedIndex = undefined
    }
  }
  return joined
}

const isReply = ({ role, provenance }: ChatMessage) => normalizeRole(role) === "assistant" && !provenance

const blocksOf = (content: ChatMessage["content"]): ContentBlock[] =>
  typeof content === "string" ? [{ type: "text", text: content }] : contentBlocks(content)

const isText = ({ type, text }: ContentBlock) => type === "text" && Boolean(text)

const hasText = (message: ChatMessage) => isReply(message) && blocksOf(message.content).some(isText)

export const canBeContinued = (message: ChatMessage) =>
  hasText(message) && (message._isPartial || /^(length|aborted|error)$/.test(message.stopReason ?? ""))

/**
 * Whether a message may be between the two parts of a reply: a notice that an image task has ended, or a reply that
 * failed before its first word.
 */
const isSkipped = (message: ChatMessage) =>
  Boolean(message.provenance) || (isReply(message) && !hasToolCalls(message))

/**
 * Caches joined replies, by the second message. If neither part has changed, the result is the same object, so that
 * nothing of it is computed again.
 */
const joinedReplies = new WeakMap<ChatMessage, { first: ChatMessage; joined: ChatMessage }>()

/** Joins two messages into one. The second may not have any text yet. */
export function joinReplies(first: ChatMessage, second: ChatMessage): ChatMessage {
  const before = joinedReplies.get(second)
  if (before?.first === first) return before.joined
  const joined = {
    ...second,
    id: first.id,
    _renderKey: first._renderKey,
    afterSummary: first.afterSummary || second.afterSummary,
    missedPictures: first.missedPictures || second.missedPictures,
    littleRoom: first.littleRoom || second.littleRoom,
    onlyTalks: first.onlyTalks || second.onlyTalks,
    content: joinTexts(blocksOf(first.content), blocksOf(second.content)),
    _attachedFiles: mergeAttachedFiles(first._attachedFiles, second._attachedFiles),
    // This text would be that of the second message only.
    _displayTextSnapshot: undefined,
  }
  joinedReplies.set(second, { first, joined })
  return joined
}

/** Joins the two texts. Reasoning between them moves in front of the result. */
function joinTexts(first: ContentBlock[], second: ContentBlock[]): ContentBlock[] {
  const end = first.findLastIndex(isText)
  const start = second.findIndex(isText)
  const [before, after] = start < 0 ? [second, []] : [second.slice(0, start), second.slice(start + 1)]
  const text = `${first[end]?.text ?? ""}${second[start]?.text ?? ""}`
  return [...first.toSpliced(end, 1), ...before, { type: "text", text }, ...after]
}
