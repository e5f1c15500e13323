import { isAgentSessionKey } from "../../../common/session-keys.ts"
import { textOf } from "../../core/text-of.ts"

const idPattern = /^[A-Za-z0-9][A-Za-z0-9_-]*$/

/** Whether a text is a valid id of an agent or a transcript, which may become part of a path. */
export const isSafeId = (text: string) => idPattern.test(text)

/** Parses a key of the form "agent:<agent>:<anything>". */
export function parseAgentSessionKey(key: string): { agentId: string; suffix: string } | undefined {
  const [prefix, agentId = "", ...rest] = key.split(":")
  const suffix = rest.join(":")
  return prefix === "agent" && isSafeId(agentId) && suffix ? { agentId, suffix } : undefined
}

/**
 * Returns the session key of a request. It is in one of two fields, or the payload itself. Throws if it doesn't begin
 * with "agent:". The rest isn't checked: before it becomes part of a path, use `parseAgentSessionKey`.
 */
export function requiredSessionKey(payload: unknown): string {
  const { sessionKey, id } = (payload ?? {}) as { sessionKey?: unknown; id?: unknown }
  const key = sessionKey ?? id ?? payload
  if (isAgentSessionKey(key)) return key
  throw new Error(`Invalid sessionKey: ${textOf(key)}`)
}
