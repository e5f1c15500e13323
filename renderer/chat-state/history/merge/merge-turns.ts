import { mergeAttachedFiles } from "../../files/attached-files.ts"
import type { ChatMessage } from "../../types.ts"
import { groupTurns, isFrozen, isSentFromHere, type Turn } from "../turns.ts"
import { isSameUserText } from "./same-message.ts"

/** Merges a loaded history with the shown messages. Each message appears once, and keeps its keys. */
export function mergeHistoryTurns(
  local: readonly ChatMessage[],
  server: readonly ChatMessage[],
): ChatMessage[] {
  const ids = new Set(server.flatMap(({ id }) => id ?? []))
  const localTurns = groupTurns(local)
  const matches = matchTurns(localTurns, groupTurns(server))
  const matched = new Set([...matches.values()].flatMap(match => match ?? []))
  // If the history lacks a frozen turn, the turn stays, without the messages that the history has elsewhere.
  const keptOf = (turn: Turn) =>
    turn.frozen && !matched.has(turn) ? turn.messages.filter(({ id }) => !id || !ids.has(id)) : []

  if (matched.size === 0) return withFrozenTexts([...localTurns.flatMap(keptOf), ...server], local)

  const merged: ChatMessage[] = []
  let next = 0
  for (const [turn, match] of matches) {
    const index = match ? localTurns.indexOf(match) : -1
    merged.push(...localTurns.slice(next, Math.max(next, index)).flatMap(keptOf))
    merged.push(...(match ? mergeTurnMessages(match, turn) : turn.messages))
    next = Math.max(next, index + 1)
  }
  merged.push(...localTurns.slice(next).flatMap(keptOf))
  return withFrozenTexts(merged, local)
}

/** Maps each turn of the history to the same turn among the shown ones, or to undefined. */
function matchTurns(local: readonly Turn[], server: readonly Turn[]): Map<Turn, Turn | undefined> {
  const matches = new Map<Turn, Turn | undefined>(server.map(turn => [turn, undefined]))
  const free = new Set(local)
  const matchEach = (find: (turn: Turn, candidates: Turn[]) => Turn | undefined) => {
    for (const turn of server) {
      const match = matches.get(turn) ? undefined : find(turn, [...free])
      if (!match) continue
      matches.set(turn, match)
      free.delete(match)
    }
  }
  const onlyOne = (turns: Turn[]) => (turns.length === 1 ? turns[0] : undefined)
  // A run has the id of the message that it answers.
  matchEach(({ runId }, turns) => (runId ? onlyOne(turns.filter(turn => turn.runId === runId)) : undefined))
  matchEach(({ userId }, turns) =>
    userId ? onlyOne(turns.filter(turn => turn.userId === userId)) : undefined,
  )
  const rest = [...free].filter(({ frozen, hasUserBoundary }) => !frozen && hasUserBoundary)
  matchEach((turn, turns) =>
    turn.hasUserBoundary
      ? rest.find(candidate => turns.includes(candidate) && canHaveSamePrompt(candidate, turn))
      : undefined,
  )
  return matches
}

/** Whether two turns can have the same prompt. If both prompts have an id, their texts must be the same. */
function canHaveSamePrompt(one: Turn, other: Turn): boolean {
  return !one.userId || !other.userId || isSameUserText(one.messages[0]!, other.messages[0]!)
}

function mergeTurnMessages(local: Turn, server: Turn): ChatMessage[] {
  const free = new Set(local.messages)
  const counterparts = new Map<ChatMessage, ChatMessage>()
  const match = (message: ChatMessage, own: ChatMessage | undefined) => {
    if (!own || !free.delete(own)) return
    counterparts.set(message, own)
  }
  for (const message of server.messages) {
    const same = message.id ? [...free].filter(({ id }) => id === message.id) : []
    if (same.length === 1) match(message, same[0])
  }
  server.messages.forEach((message, position) => {
    const own = local.messages[position]
    const isFree = !counterparts.has(message) && own && free.has(own)
    if (isFree && own.role === message.role && !(hasOwnId(own) && hasOwnId(message))) match(message, own)
  })
  const merged = server.messages.map(message => {
    const own = counterparts.get(message)
    if (own) return mergeMessage(own, message)
    return { ...message, _turnKey: local.key, ...(local.runId && { _runId: local.runId }) }
  })
  return [...merged, ...[...free].filter(isFrozen)]
}

/** Whether the id is the gateway's. The page generates ids for replies without one. */
const hasOwnId = ({ id }: ChatMessage) => id !== undefined && !/^(?:run|error|generated-result)-/.test(id)

function mergeMessage(own: ChatMessage, loaded: ChatMessage): ChatMessage {
  const { _turnKey, _runId, _renderKey, _selectedSkill } = own
  const files = mergeAttachedFiles(own._attachedFiles, loaded._attachedFiles)
  return {
    ...(isFrozen(own) ? own : loaded),
    // The application adds to a message when it sends it. The local copy has only what the user wrote.
    ...(isSentFromHere(own) && { content: own.content }),
    ...(_turnKey && { _turnKey }),
    ...(_runId && { _runId }),
    ...(_renderKey && { _renderKey }),
    ...(_selectedSkill && !loaded._selectedSkill && { _selectedSkill }),
    ...(files && { _attachedFiles: files }),
  }
}

/** Restores the text of frozen replies that the history has in another turn. */
function withFrozenTexts(merged: ChatMessage[], local: readonly ChatMessage[]): ChatMessage[] {
  const frozen = new Map(
    local.filter(isFrozen).flatMap(message => (message.id ? [[message.id, message]] : [])),
  )
  return merged.map(message => {
    const own = isFrozen(message) || !message.id ? undefined : frozen.get(message.id)
    if (!own) return message
    const { _turnKey, _runId } = message
    return { ...mergeMessage(own, message), _turnKey, ...(_runId && { _runId }) }
  })
}
