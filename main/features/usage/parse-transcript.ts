import type { TokenUsageEntry } from "../../../common/host/usage.ts"
import { fieldsOf, isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { parseJsonObject } from "../../core/parse-json.ts"
import { trimmedText } from "../../core/text-of.ts"
import { extractTokenUsage } from "./token-counts.ts"

/** Returns the usage of each model call in a transcript, the last one first. */
export function parseTranscriptUsage(
  text: string,
  ids: { sessionId: string; agentId: string },
  maxEntries = Number.POSITIVE_INFINITY,
): TokenUsageEntry[] {
  const lines = text.split(/\r?\n/)
  const entries: TokenUsageEntry[] = []
  for (let at = lines.length - 1; at >= 0 && entries.length < maxEntries; at--) {
    const record = parseJsonObject(lines[at]!)
    if (!record?.timestamp || !isPlainObject(record.message)) continue
    const call = callOf(record.message)
    if (call) entries.push({ timestamp: record.timestamp as string | number, ...ids, ...call })
  }
  return entries
}

/** Reads a reply, or the result of a tool that has called a model itself. */
function callOf(
  message: JsonObject,
): Omit<TokenUsageEntry, "timestamp" | "sessionId" | "agentId"> | undefined {
  const model = trimmedText(message.model) ?? trimmedText(message.modelRef)
  const provider = trimmedText(message.provider)
  if (message.role === "assistant") {
    const counts = extractTokenUsage(message.usage)
    return counts && { ...named(model, provider, contentText(message.content)), ...counts }
  }
  if (message.role !== "toolResult") return undefined
  const details = fieldsOf(message.details)
  const counts = extractTokenUsage(details.usage)
  const ownProvider = trimmedText(details.provider) ?? trimmedText(fieldsOf(details.externalContent).provider)
  return (
    counts && {
      ...named(
        trimmedText(details.model) ?? model,
        ownProvider ?? provider,
        contentText(details.content) ?? contentText(message.content),
      ),
      ...counts,
    }
  )
}

const named = (model?: string, provider?: string, content?: string) => ({
  ...(model && { model }),
  ...(provider && { provider }),
  ...(content && { content }),
})

/** Returns the text of a message's content. Unknown kinds of blocks are returned as JSON. */
function contentText(value: unknown): string | undefined {
  if (Array.isArray(value)) return value.flatMap(item => contentText(item) ?? []).join("\n\n") || undefined
  if (!isPlainObject(value)) return trimmedText(value)
  const text = trimmedText(value.text) ?? trimmedText(value.content)
  if (text) return text
  if (Array.isArray(value.content)) return contentText(value.content)
  return trimmedText(value.thinking) ?? JSON.stringify(value, null, 2)
}
