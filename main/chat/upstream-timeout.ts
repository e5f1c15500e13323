const maxDepth = 7
const timeoutMessages = [
  "Model provider request timed out",
  "upstream_timeout: Model provider request timed out",
]

/** Returns a code if the error or one of its causes means that the model didn't respond in time. */
export function upstreamTimeoutCode(error: unknown): "upstream_timeout" | undefined {
  const seen = new Set<unknown>()
  let level = [error]
  for (let depth = 0; depth <= maxDepth && level.length > 0; depth++) {
    const next: unknown[] = []
    for (const value of level) {
      if (typeof value !== "object" || value === null || seen.has(value)) continue
      seen.add(value)
      const { code, message, cause, data } = value as Record<string, unknown>
      if (code === "upstream_timeout" || timeoutMessages.includes(message as string))
        return "upstream_timeout"
      next.push(cause, data)
    }
    level = next
  }
  return undefined
}
