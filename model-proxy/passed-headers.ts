/** Headers that concern one connection, not the message. */
const hopByHop = new Set([
  "connection",
  "keep-alive",
  "proxy-authenticate",
  "proxy-authorization",
  "te",
  "trailer",
  "transfer-encoding",
  "upgrade",
  "host",
])

/** Returns the headers to pass on. One that came once stays a single value. */
export function passedHeaders(headers: NodeJS.Dict<string | string[]>): Record<string, string | string[]> {
  const passed: Record<string, string | string[]> = {}
  for (const [name, value] of Object.entries(headers)) {
    if (value === undefined || hopByHop.has(name.toLowerCase())) continue
    passed[name] = Array.isArray(value) && value.length === 1 ? value[0]! : value
  }
  return passed
}
