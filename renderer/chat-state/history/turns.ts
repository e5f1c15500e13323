import type { ChatMessage } from "../types.ts"

/** A message of the user, and all that follow up to the next one. */
export interface Turn {
  key: string
  messages: ChatMessage[]
  hasUserBoundary: boolean
  /** Whether the turn has a frozen reply, which keeps the text that the user has read. */
  frozen: boolean
  /** The id of the user's message, not of an account. */
  userId?: string
  runId?: string
}

/** Whether a message starts a turn. Tool results don't, though they can have the user's role. */
export function isUserBoundary({ role, content }: ChatMessage): boolean {
  if (role !== "user") return false
  if (!Array.isArray(content) || content.length === 0) return true
  return content.some(block => block?.type !== "tool_result" && block?.type !== "toolResult")
}

export const isFrozen = ({ role, _displayTextSnapshot }: ChatMessage): boolean =>
  role === "assistant" && _displayTextSnapshot !== undefined

/** Returns the key of a turn that begins with a message from this page. `number` numbers these messages. */
export const sendTurnKey = (sessionKey: string, number: number) => `${sessionKey}:send:${number}`

export const isSentFromHere = ({ role, _turnKey }: ChatMessage): boolean =>
  role === "user" && _turnKey !== undefined && /:send:\d+$/.test(_turnKey)

/** Returns a function that numbers its calls with the same name, from 0. */
function counter() {
  const counts = new Map<string, number>()
  return (name: string) => {
    const count = counts.get(name) ?? 0
    counts.set(name, count + 1)
    return count
  }
}

/** Gives turns and messages keys that are the same after each reload. Existing keys stay. */
export function assignTurnKeys(sessionKey: string, messages: readonly ChatMessage[]): ChatMessage[] {
  const countTurn = counter()
  const countMessage = counter()
  let turnKey = `${sessionKey}:history:legacy`
  return messages.map(message => {
    const { id, timestamp, role, _turnKey, _renderKey } = message
    if (isUserBoundary(message)) {
      const base = `${sessionKey}:history:${id ?? timestamp ?? "user"}`
      turnKey = _turnKey ?? `${base}:${countTurn(base)}`
    }
    const key = _turnKey ?? turnKey
    const base = `${key}:message:${id ?? role}`
    const renderKey = _renderKey ?? `${base}:${countMessage(base)}`
    if (_turnKey && _renderKey) return message
    return { ...message, _turnKey: key, _renderKey: renderKey }
  })
}

/** Freezes the replies before a turn: they keep the text that the user has read, whatever a later history says. */
export function freezeDisplayText(
  messages: ChatMessage[],
  turnKey: string,
  renderedTexts: ReadonlyMap<string, string> | undefined,
  textOf: (message: ChatMessage) => string,
): ChatMessage[] {
  const first = messages.findIndex(({ _turnKey }) => _turnKey === turnKey)
  const end = first < 0 ? messages.length : first
  return messages.map((message, index) => {
    const { role, _displayTextSnapshot, _isPartial } = message
    if (index >= end || role !== "assistant" || _displayTextSnapshot !== undefined || _isPartial)
      return message
    const text = textOf(message)
    if (!text.trim() && !message._attachedFiles?.length) return message
    return { ...message, _displayTextSnapshot: renderedTexts?.get(message._renderKey ?? "") ?? text }
  })
}

export function groupTurns(messages: readonly ChatMessage[]): Turn[] {
  const turns: Turn[] = []
  messages.forEach((message, index) => {
    let turn = turns.at(-1)
    const key = message._turnKey ?? turn?.key ?? `legacy-${index}`
    const isBoundary = isUserBoundary(message)
    if (!turn || isBoundary || key !== turn.key) {
      turn = { key, messages: [], hasUserBoundary: false, frozen: false }
      turns.push(turn)
    }
    turn.messages.push(message)
    if (isBoundary) {
      turn.hasUserBoundary = true
      turn.userId ??= message.id
    }
    turn.runId ??= message._runId
    turn.frozen ||= isFrozen(message)
  })
  return turns
}
