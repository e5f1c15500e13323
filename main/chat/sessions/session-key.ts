import { isAgentSessionKey } from "../../../common/session-keys.ts"
import { textOf } from "../../core/text-of.ts"

const idPattern = /^[A-Za-z0-9][A-Za-z0-9_-]*$/

/** Whether the text is an agent's or a transcript's id, which may become part of a path. */
export const isSafeId = (text: string) => idPattern.test(text)

/** "agent:<agent>:<anything>". */
export function parseAgentSessionKey(key: string): { agentId: string; suffix: string } | undefined {
  const [prefix, agentId = "", ...rest] = key.split(":")
  const suffix = rest.join(":")
  return prefix === "agent" && isSafeId(agentId) && suffix ? { agentId, suffix } : undefined
}

/** The key of the session that an action is asked to change, under any of its names or as the payload itself. */
export function requiredSessionKey(payload: unknown): string {
  const { sessionKey, id } = (payload ?? {}) as { sessionKey?: unknown; id?: unknown }
  const key = sessionKey ?? id ?? payload
  if (isAgentSessionKey(key)) return key
  throw new Error(`Invalid sessionKey: ${textOf(key)}`)
}
