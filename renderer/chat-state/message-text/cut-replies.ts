import { mergeAttachedFiles } from "../files/attached-files.ts"
import type { ChatMessage, ContentBlock } from "../types.ts"
import { contentBlocks } from "./content.ts"
import { hasToolCalls } from "./tool-calls.ts"
import { normalizeRole } from "./visibility.ts"

/**
 * A reply can be cut by the model's output limit, a lost connection or the gateway's end. The agent goes on with it in a
 * message of its own, and for the reader both are one.
 */
export function joinCutReplies(messages: readonly ChatMessage[]): ChatMessage[] {
  const joined: ChatMessage[] = []
  /** Where the text stands that the next one goes on with. */
  let cut: number | undefined
  for (const message of messages) {
    if (hasText(message)) {
      const place = cut ?? joined.length
      joined[place] = cut === undefined ? message : joinReplies(joined[cut]!, message)
      cut = isCut(message) ? place : undefined
    } else {
      joined.push(message)
      if (!isPassedOver(message)) cut = undefined
    }
  }
  return joined
}

const isReply = ({ role, provenance }: ChatMessage) => normalizeRole(role) === "assistant" && !provenance

const blocksOf = (content: ChatMessage["content"]): ContentBlock[] =>
  typeof content === "string" ? [{ type: "text", text: content }] : contentBlocks(content)

const isText = ({ type, text }: ContentBlock) => type === "text" && Boolean(text)

const hasText = (message: ChatMessage) => isReply(message) && blocksOf(message.content).some(isText)

export const isCut = (message: ChatMessage) =>
  hasText(message) && (message._isPartial || /^(length|aborted|error)$/.test(message.stopReason ?? ""))

/** What finished tasks tell, and replies that failed before their first word. */
const isPassedOver = (message: ChatMessage) =>
  Boolean(message.provenance) || (isReply(message) && !hasToolCalls(message))

/** By the second message: one that didn't change stays the same object, so that nothing of it is worked out again. */
const known = new WeakMap<ChatMessage, { first: ChatMessage; joined: ChatMessage }>()

/** The second can still be without a word. */
export function joinReplies(first: ChatMessage, second: ChatMessage): ChatMessage {
  const before = known.get(second)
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
    // Of the second alone.
    _displayTextSnapshot: undefined,
  }
  known.set(second, { first, joined })
  return joined
}

/** Thoughts come before the text that they interrupted. */
function joinTexts(first: ContentBlock[], second: ContentBlock[]): ContentBlock[] {
  const end = first.findLastIndex(isText)
  const start = second.findIndex(isText)
  const [before, after] = start < 0 ? [second, []] : [second.slice(0, start), second.slice(start + 1)]
  const text = `${first[end]?.text ?? ""}${second[start]?.text ?? ""}`
  return [...first.toSpliced(end, 1), ...before, { type: "text", text }, ...after]
}
