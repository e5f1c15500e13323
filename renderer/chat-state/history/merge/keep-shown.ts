/** What a loaded history takes over from the shown messages. */

import { deepEqual } from "../../../core/deep-equal.ts"
import type { ChatMessage } from "../../types.ts"
import { isUserBoundary } from "../turns.ts"

/** Returns the shown messages that are older than the first loaded one. */
export function olderThan(loaded: readonly ChatMessage[], shown: readonly ChatMessage[]): ChatMessage[] {
  const ids = new Set(loaded.flatMap(({ id }) => id ?? []))
  const first = shown.findIndex(({ id }) => id !== undefined && ids.has(id))
  return shown.slice(0, Math.max(0, first))
}

/** Gives the loaded messages the keys of the shown ones, and each reply the id of its prompt as its run's id. */
export function withKnownKeys(loaded: readonly ChatMessage[], shown: readonly ChatMessage[]): ChatMessage[] {
  const byId = new Map(shown.flatMap(message => (message.id ? [[message.id, message]] : [])))
  let runId: string | undefined
  return loaded.map(message => {
    const isBoundary = isUserBoundary(message)
    if (isBoundary) runId = message.id
    const known = byId.get(message.id ?? "")
    // The first replies can belong to a prompt that is older than the loaded messages.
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

/** Returns the same objects for unchanged messages, so that a reload re-renders nothing. */
export function withSameObjects(messages: ChatMessage[], shown: ChatMessage[]): ChatMessage[] {
  const byKey = new Map(shown.map(message => [message._renderKey, message]))
  const joined = messages.map(message => {
    const before = byKey.get(message._renderKey)
    return before && deepEqual(before, message) ? before : message
  })
  const isSame = joined.length === shown.length && joined.every((message, index) => message === shown[index])
  return isSame ? shown : joined
}
