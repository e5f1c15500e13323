export const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

/** Parses a JSON object. An error names the line and column, but never quotes the file, which can contain API keys. */
export function parseObject(
  text: string,
  reviver?: Parameters<typeof JSON.parse>[1],
): Record<string, unknown> {
  const source = text.replace(/^\uFEFF/, "")
  let value: unknown
  try {
    value = JSON.parse(source, reviver)
  } catch (error) {
    throw new Error(describeError(source, (error as Error).message))
  }
  if (!isObject(value)) throw new Error("line 1 column 1: an object is expected")
  return value
}

/**
 * Parses the configuration. Keeps integers as text if a number can't hold them: a messenger's id without quotes would
 * otherwise change its last digits.
 */
export const parseConfig = (text: string): Record<string, unknown> =>
  parseObject(text, /\d{16}/.test(text) ? keepLongNumbers : undefined)

const keepLongNumbers = (_key: string, value: unknown, { source = "" }: { source?: string }) =>
  Number.isInteger(value) && !Number.isSafeInteger(value) && /^-?\d+$/.test(source) ? source : value

function describeError(source: string, message: string) {
  // Removes the quoted text, which is `, "…"` in a short file and `, ..."…"...` in a long one.
  const reason = message.replace(/,? (\.{3})?".*/s, "").replace(/( in JSON)? at position.*/s, "")
  const known = /at position (\d+)/.exec(message)?.[1]
  const position = known
    ? Number(known)
    : message.startsWith("Unexpected token")
      ? unexpectedTokenPosition(source)
      : source.length
  const before = source.slice(0, position).split("\n")
  return `line ${before.length} column ${before.at(-1)!.length + 1}: ${reason}`
}

/**
 * Returns the position of an unexpected token. V8's error only quotes the text around it, so this searches for the end
 * of the longest prefix without that error (a binary search).
 */
function unexpectedTokenPosition(source: string) {
  let good = 0
  let bad = source.length
  while (bad - good > 1) {
    const middle = (good + bad) >> 1
    if (hasUnexpectedToken(source.slice(0, middle))) bad = middle
    else good = middle
  }
  return good
}

function hasUnexpectedToken(prefix: string) {
  try {
    JSON.parse(prefix)
    return false
  } catch (error) {
    return (error as Error).message.startsWith("Unexpected token")
  }
}
