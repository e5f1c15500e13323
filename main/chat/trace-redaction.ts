import { maskSecrets } from "../core/mask-secrets.ts"
import { textOf } from "../core/text-of.ts"

const maxTextLength = 300
const maxDepth = 4
const maxItems = 20
/**
 * Also finds keys that look like words, such as those that users make up: "secret" in "No bearer secret", and
 * "sk-our-own-key". In the trace, masking a harmless word does no harm.
 */
const keyLike = /(?<=\bbearer\s{1,3})\S+|(?<![a-z0-9])sk-[\w-]{8,}/gi
const secretName = /authorization|api[_-]?key|token|secret|password|bearer/i

/** Returns a small copy of a value, without its secrets. */
export function redactTraceDetail(value: unknown, depth = 0): unknown {
  if (value === null || value === undefined || typeof value === "boolean" || typeof value === "number") {
    return value
  }
  if (typeof value === "string") return shorten(maskSecrets(value).replace(keyLike, "[redacted]"))
  if (depth >= maxDepth) return "[max-depth]"
  if (Array.isArray(value)) {
    const items = value.slice(0, maxItems).map(item => redactTraceDetail(item, depth + 1))
    return value.length > maxItems ? { type: "array", length: value.length, items } : items
  }
  if (typeof value !== "object") return textOf(value)
  return Object.fromEntries(
    Object.entries(value).map(([name, inner]) => [
      name,
      secretName.test(name) ? "[redacted]" : redactTraceDetail(inner, depth + 1),
    ]),
  )
}

function shorten(text: string): string {
  const cut = text.length - maxTextLength
  return cut > 0 ? `${text.slice(0, maxTextLength)}...[truncated ${cut} chars]` : text
}
