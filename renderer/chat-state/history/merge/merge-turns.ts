import { mergeAttachedFiles } from "../../files/attached-files.ts"
import type { ChatMessage } from "../../types.ts"
import { groupTurns, isFrozen, isSentFromHere, type Turn } from "../turns.ts"
import { isSameUserText } from "./same-message.ts"

/** Merges a loaded history with the shown messages. Each message appears once, and keeps its keys. */
export function mergeHistoryTurns(
  shown: readonly ChatMessage[],
  loaded: readonly ChatMessage[],
): ChatMessage[] {
  const loadedIds = new Set(loaded.flatMap(({ id }) => id ?? []))
  const shownTurns = groupTurns(shown)
  const matches = matchTurns(shownTurns, groupTurns(loaded))
  const matched = new Set([...matches.values()].flatMap(match => match ?? []))
  // If the history lacks a frozen turn, the turn stays, without the messages that the history has elsewhere.
  const keptOf = (shownTurn: Turn) =>
    shownTurn.frozen && !matched.has(shownTurn)
      ? shownTurn.messages.filter(({ id }) => !id || !loadedIds.has(id))
      : []

  if (matched.size === 0) return withFrozenTexts([...shownTurns.flatMap(keptOf), ...loaded], shown)

  const merged: ChatMessage[] = []
  let next = 0
  for (const [loadedTurn, shownTurn] of matches) {
    const index = shownTurn ? shownTurns.indexOf(shownTurn) : -1
    merged.push(...shownTurns.slice(next, Math.max(next, index)).flatMap(keptOf))
    merged.push(...(shownTurn ? mergeTurnMessages(shownTurn, loadedTurn) : loadedTurn.messages))
    next = Math.max(next, index + 1)
  }
  merged.push(...shownTurns.slice(next).flatMap(keptOf))
  return withFrozenTexts(merged, shown)
}

/** Maps each loaded turn to the same turn among the shown ones, or to undefined. */
function matchTurns(shown: readonly Turn[], loaded: readonly Turn[]): Map<Turn, Turn | undefined> {
  const matches = new Map<Turn, Turn | undefined>(loaded.map(turn => [turn, undefined]))
  const free = new Set(shown)
  const matchEach = (find: (loadedTurn: Turn, candidates: Turn[]) => Turn | undefined) => {
    for (const loadedTurn of loaded) {
      const shownTurn = matches.get(loadedTurn) ? undefined : find(loadedTurn, [...free])
      if (!shownTurn) continue
      matches.set(loadedTurn, shownTurn)
      free.delete(shownTurn)
    }
  }
  const onlyOne = (turns: Turn[]) => (turns.length === 1 ? turns[0] : undefined)
  // Loaded turns have a run's id, too: `withKnownKeys` has set it.
  matchEach(({ runId }, turns) => (runId ? onlyOne(turns.filter(turn => turn.runId === runId)) : undefined))
  matchEach(({ userId }, turns) =>
    userId ? onlyOne(turns.filter(turn => turn.userId === userId)) : undefined,
  )
  const rest = [...free].filter(({ frozen, hasUserBoundary }) => !frozen && hasUserBoundary)
  matchEach((loadedTurn, candidates) =>
    loadedTurn.hasUserBoundary
      ? rest.find(shownTurn => candidates.includes(shownTurn) && canHaveSamePrompt(shownTurn, loadedTurn))
      : undefined,
  )
  return matches
}

/** Whether two turns without a common id can have the same prompt: one prompt lacks an id, or the texts are equal. */
function canHaveSamePrompt(one: Turn, other: Turn): boolean {
  return !one.userId || !other.userId || isSameUserText(one.messages[0]!, other.messages[0]!)
}

function mergeTurnMessages(shownTurn: Turn, loadedTurn: Turn): ChatMessage[] {
  const free = new Set(shownTurn.messages)
  const matches = new Map<ChatMessage, ChatMessage>()
  const match = (loaded: ChatMessage, shown: ChatMessage | undefined) => {
    if (!shown || !free.delete(shown)) return
    matches.set(loaded, shown)
  }
  for (const loaded of loadedTurn.messages) {
    const same = loaded.id ? [...free].filter(({ id }) => id === loaded.id) : []
    if (same.length === 1) match(loaded, same[0])
  }
  loadedTurn.messages.forEach((loaded, position) => {
    const shown = shownTurn.messages[position]
    const isFree = !matches.has(loaded) && shown && free.has(shown)
    const haveOtherIds = isFree && hasGatewayId(shown) && hasGatewayId(loaded)
    if (isFree && shown.role === loaded.role && !haveOtherIds) match(loaded, shown)
  })
  const merged = loadedTurn.messages.map(loaded => {
    const shown = matches.get(loaded)
    if (shown) return mergeMessage(shown, loaded)
    return { ...loaded, _turnKey: shownTurn.key, ...(shownTurn.runId && { _runId: shownTurn.runId }) }
  })
  return [...merged, ...[...free].filter(isFrozen)]
}

/** Whether the id is the gateway's. The page generates ids for replies without one. */
const hasGatewayId = ({ id }: ChatMessage) => id !== undefined && !/^(?:run|error|generated-result)-/.test(id)

function mergeMessage(shown: ChatMessage, loaded: ChatMessage): ChatMessage {
  const { _turnKey, _runId, _renderKey, _selectedSkill } = shown
  const files = mergeAttachedFiles(shown._attachedFiles, loaded._attachedFiles)
  return {
    ...(isFrozen(shown) ? shown : loaded),
    // The application adds to a message when it sends it. The shown copy has only what the user wrote.
    ...(isSentFromHere(shown) && { content: shown.content }),
    ...(_turnKey && { _turnKey }),
    ...(_runId && { _runId }),
    ...(_renderKey && { _renderKey }),
    ...(_selectedSkill && !loaded._selectedSkill && { _selectedSkill }),
    ...(files && { _attachedFiles: files }),
  }
}

/** Restores the text of frozen replies that the history has in another turn. */
function withFrozenTexts(merged: ChatMessage[], shown: readonly ChatMessage[]): ChatMessage[] {
  const frozen = new Map(
    shown.filter(isFrozen).flatMap(message => (message.id ? [[message.id, message]] : [])),
  )
  return merged.map(message => {
    const frozenMessage = isFrozen(message) || !message.id ? undefined : frozen.get(message.id)
    if (!frozenMessage) return message
    const { _turnKey, _runId } = message
    return { ...mergeMessage(frozenMessage, message), _turnKey, ...(_runId && { _runId }) }
  })
}
