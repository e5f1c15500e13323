export const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

/** Parses a JSON object; the error names the place and never quotes the file, which may hold keys. */
export function parseObject(
  text: string,
  reviver?: Parameters<typeof JSON.parse>[1],
): Record<string, unknown> {
  const source = text.replace(/^\uFEFF/, "")
  let value: unknown
  try {
    value = JSON.parse(source, reviver)
  } catch (error) {
    throw new Error(describe(source, (error as Error).message))
  }
  if (!isObject(value)) throw new Error("line 1 column 1: an object is expected")
  return value
}

/** Messengers have ids that no number can hold. Written without quotes, they would be read as other ones. */
export const parseSettings = (text: string): Record<string, unknown> =>
  parseObject(text, /\d{16}/.test(text) ? keepLongNumbers : undefined)

const keepLongNumbers = (_key: string, value: unknown, { source = "" }: { source?: string }) =>
  Number.isInteger(value) && !Number.isSafeInteger(value) && /^-?\d+$/.test(source) ? source : value

function describe(source: string, message: string) {
  const reason = message.replace(/,? ".*/s, "").replace(/ in JSON.*/s, "")
  const known = /at position (\d+)/.exec(message)?.[1]
  const position = known
    ? Number(known)
    : message.startsWith("Unexpected token")
      ? badToken(source)
      : source.length
  const before = source.slice(0, position).split("\n")
  return `line ${before.length} column ${before.at(-1)!.length + 1}: ${reason}`
}

/** The engine quotes the text around a bad token but not its place: it is where the first bad prefix ends. */
function badToken(source: string) {
  let good = 0
  let bad = source.length
  while (bad - good > 1) {
    const middle = (good + bad) >> 1
    if (isBad(source.slice(0, middle))) bad = middle
    else good = middle
  }
  return good
}

function isBad(prefix: string) {
  try {
    JSON.parse(prefix)
    return false
  } catch (error) {
    return (error as Error).message.startsWith("Unexpected token")
  }
}
