import { deepEqual } from "../../../core/deep-equal.ts"
import type { ChatMessage } from "../../types.ts"
import { isUserBoundary } from "../turns.ts"

/** What a loaded history takes over from the messages that are shown. */

/** The messages that are shown from before the first one that was loaded. */
export function olderThan(loaded: readonly ChatMessage[], shown: readonly ChatMessage[]): ChatMessage[] {
  const ids = new Set(loaded.flatMap(({ id }) => id ?? []))
  const first = shown.findIndex(({ id }) => id !== undefined && ids.has(id))
  return shown.slice(0, Math.max(0, first))
}

/** A message that is shown keeps its name, and a run is called after its question. */
export function withKnownKeys(loaded: readonly ChatMessage[], shown: readonly ChatMessage[]): ChatMessage[] {
  const byId = new Map(shown.flatMap(message => (message.id ? [[message.id, message]] : [])))
  let runId: string | undefined
  return loaded.map(message => {
    const isBoundary = isUserBoundary(message)
    if (isBoundary) runId = message.id
    const known = byId.get(message.id ?? "")
    // The question of the first replies can be older than what was loaded.
    const _turnKey = isBoundary || !runId ? known?._turnKey : undefined
    const _runId = runId ?? known?._runId
    return {
      ...message,
      ...(_runId && { _runId }),
      ...(_turnKey && { _turnKey }),
      ...(known?._renderKey && { _renderKey: known._renderKey }),
    }
  })
}

/** What didn't change stays the same object, so that a reload draws nothing anew. */
export function withSameObjects(messages: ChatMessage[], shown: ChatMessage[]): ChatMessage[] {
  const byKey = new Map(shown.map(message => [message._renderKey, message]))
  const joined = messages.map(message => {
    const before = byKey.get(message._renderKey)
    return before && deepEqual(before, message) ? before : message
  })
  const isSame = joined.length === shown.length && joined.every((message, index) => message === shown[index])
  return isSame ? shown : joined
}
