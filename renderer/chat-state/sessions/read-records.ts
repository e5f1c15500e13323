import { isAgentSessionKey } from "../../../common/session-keys.ts"
import { typedPrompt } from "../message-text/typed-prompt.ts"
import { toMillis } from "../to-millis.ts"
import type { ChatSessionSummary } from "../types.ts"

type Fields = Record<string, unknown>

const text = (value: unknown) => (typeof value === "string" && value.trim() ? value : undefined)

function time(value: unknown): number | undefined {
  const millis = typeof value === "number" ? toMillis(value) : Date.parse(text(value) ?? "")
  return Number.isFinite(millis) ? millis : undefined
}

function readRecord(record: Fields): ChatSessionSummary {
  const summary: ChatSessionSummary = {
    key: String(record.key ?? ""),
    // Needed to recognise titles that the gateway has made from the id. See `isAutomaticTitle`.
    sessionId: text(record.sessionId),
    label: text(record.label),
    displayName: text(record.displayName),
    derivedTitle: text(typedPrompt(text(record.derivedTitle) ?? "")),
    lastMessagePreview: text(record.lastMessagePreview),
    thinkingLevel: text(record.thinkingLevel),
    model: text(record.model),
    updatedAt: time(record.updatedAt),
    status: text(record.status)?.trim().toLowerCase(),
    hasActiveRun: typeof record.hasActiveRun === "boolean" ? record.hasActiveRun : undefined,
    workspacePath: text(record.workspacePath)?.trim(),
  }
  return Object.fromEntries(
    Object.entries(summary).filter(([, value]) => value !== undefined),
  ) as unknown as ChatSessionSummary
}

/** Maps older session names, which lack the agent, to the session keys. */
export function sessionAliases(sessions: readonly ChatSessionSummary[]): Map<string, string> {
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
export function readSessionRecords(response: unknown): ChatSessionSummary[] {
  const records = (response as { sessions?: unknown } | null | undefined)?.sessions
  if (!Array.isArray(records)) throw new Error("The gateway answered without a list of sessions")
  const sessions = records.map(record => readRecord((record ?? {}) as Fields)).filter(({ key }) => key)
  const aliases = sessionAliases(sessions)
  const byKey = new Map<string, ChatSessionSummary>()
  for (const session of sessions) {
    const isAlias = !isAgentSessionKey(session.key) && aliases.has(session.key)
    if (!isAlias && !byKey.has(session.key)) byKey.set(session.key, session)
  }
  return [...byKey.values()]
}
