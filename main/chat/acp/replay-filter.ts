import {
  isChunk,
  isToolCall,
  isWholeMessage,
  messageIdOf,
  otherKey,
  type SessionUpdate,
  summarize,
  textOfBlock,
  type UpdateRecord,
} from "./update-record.ts"

/**
 * Returns a filter for a session that is loaded again under the generation that the page has: it reduces each replayed
 * update to what the page lacks, or to undefined. No repetition is harmless, since it would split a text that is still
 * growing. The caller adds the result to the record.
 */
export function createReplayFilter(
  record: UpdateRecord,
): (update: SessionUpdate) => SessionUpdate | undefined {
  /** How far the replay has come, by message. */
  const progress = new Map<string, { length: number; otherBlocks: number }>()
  const newTools = new Set<unknown>()

  function newPiece(update: SessionUpdate): SessionUpdate | undefined {
    const id = messageIdOf(update)
    // Without an id, the update can't be told from a copy.
    if (!id) return undefined
    const known = record.messages.get(id)
    const reached = progress.get(id) ?? { length: 0, otherBlocks: 0 }
    progress.set(id, reached)
    const text = textOfBlock(update.content)
    if (text === undefined) return ++reached.otherBlocks > (known?.otherBlocks ?? 0) ? update : undefined

    const start = reached.length
    const recorded = known?.text.slice(start, start + text.length) ?? ""
    // A text that differs from the recorded one can't be told from a copy, either.
    if (!text.startsWith(recorded)) return undefined
    reached.length += text.length
    if (!known || recorded === "") return text || !known ? update : undefined
    const rest = text.slice(recorded.length)
    return rest ? { ...update, content: { ...(update.content as object), text: rest } as never } : undefined
  }

  function isNewWholeMessage(update: SessionUpdate): boolean {
    const known = record.messages.get(messageIdOf(update) ?? "")
    const { text, otherBlocks } = summarize(update.content)
    return text !== known?.text || otherBlocks !== known.otherBlocks
  }

  function isNewToolState({ toolCallId, status }: SessionUpdate): boolean {
    const states = record.toolStates.get(toolCallId as string)
    if (!states) newTools.add(toolCallId)
    return newTools.has(toolCallId) || (status !== undefined && !states?.has(status))
  }

  return update => {
    if (isChunk(update)) return newPiece(update)
    if (isWholeMessage(update)) return isNewWholeMessage(update) ? update : undefined
    if (isToolCall(update)) return isNewToolState(update) ? update : undefined
    return record.others.has(otherKey(update)) ? undefined : update
  }
}
