import { isAgentSessionKey } from "../../../common/session-keys.ts"
import { nonBlankText } from "../message-text/message-content.ts"
import { typedPrompt } from "../message-text/typed-prompt.ts"
import { toMillis } from "../to-millis.ts"
import type { ChatSessionSummary } from "../types.ts"

type Fields = Record<string, unknown>

function parseTime(value: unknown): number | undefined {
  const millis = typeof value === "number" ? toMillis(value) : Date.parse(nonBlankText(value) ?? "")
  return Number.isFinite(millis) ? millis : undefined
}

function readEntry(record: Fields): ChatSessionSummary {
  const summary: ChatSessionSummary = {
    key: String(record.key ?? ""),
    // Needed to recognise titles that the gateway has made from the id. See `isAutomaticTitle`.
    sessionId: nonBlankText(record.sessionId),
    label: nonBlankText(record.label),
    displayName: nonBlankText(record.displayName),
    derivedTitle: nonBlankText(typedPrompt(nonBlankText(record.derivedTitle) ?? "")),
    lastMessagePreview: nonBlankText(record.lastMessagePreview),
    thinkingLevel: nonBlankText(record.thinkingLevel),
    model: nonBlankText(record.model),
    updatedAt: parseTime(record.updatedAt),
    status: nonBlankText(record.status)?.trim().toLowerCase(),
    hasActiveRun: typeof record.hasActiveRun === "boolean" ? record.hasActiveRun : undefined,
    workspacePath: nonBlankText(record.workspacePath)?.trim(),
  }
  return Object.fromEntries(
    Object.entries(summary).filter(([, value]) => value !== undefined),
  ) as unknown as ChatSessionSummary
}

/**
 * Maps the names of sessions in old data, which lack the agent, to session keys: "main" to "agent:main:main". If
 * several agents have such a session, the first in the list counts.
 */
export function keysByShortName(sessions: readonly ChatSessionSummary[]): Map<string, string> {
  const aliases = new Map<string, string>()
  for (const { key } of sessions) {
    const alias = /^agent:[^:]*:(.+)$/s.exec(key)?.[1]
    if (alias && !aliases.has(alias)) aliases.set(alias, key)
  }
  return aliases
}

/**
 * Returns the sessions in the gateway's response, each once. Throws if there is no list, which isn't the same as an
 * empty one.
 */
export function readChatList(response: unknown): ChatSessionSummary[] {
  const records = (response as { sessions?: unknown } | null | undefined)?.sessions
  if (!Array.isArray(records)) throw new Error("The gateway answered without a list of sessions")
  const sessions = records.map(record => readEntry((record ?? {}) as Fields)).filter(({ key }) => key)
  const aliases = keysByShortName(sessions)
  const byKey = new Map<string, ChatSessionSummary>()
  for (const session of sessions) {
    const isAlias = !isAgentSessionKey(session.key) && aliases.has(session.key)
    if (!isAlias && !byKey.has(session.key)) byKey.set(session.key, session)
  }
  return [...byKey.values()]
}
