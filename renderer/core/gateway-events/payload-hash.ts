/** Returns a hash (FNV-1a) that is the same for equal payloads, whatever the order of their fields. */
export function hashEventPayload(value: unknown): string {
  const text = canonicalText(value)
  let hash = 2166136261
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619) >>> 0
  return `${hash.toString(36)}:${text.length.toString(36)}`
}

function canonicalText(value: unknown): string {
  if (value === undefined) return "u:"
  if (value === null || typeof value !== "object") return `${typeof value}:${JSON.stringify(value)};`
  if (Array.isArray(value)) return `[${value.map(canonicalText).join("")}]`
  const entries = Object.entries(value).sort(([a], [b]) => a.localeCompare(b))
  return `{${entries.map(([key, entry]) => `${JSON.stringify(key)}:${canonicalText(entry)}`).join("")}}`
}
