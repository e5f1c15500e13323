/**
 * Serialises values between the page and the main process. They arrive like structured clones: absent stays absent,
 * null stays null, bytes stay bytes. What JSON can't express becomes {"$tessro": [kind, content]}. Large byte arrays
 * are sent separately.
 */

interface PackedValue {
  /** Can be converted to JSON. */
  tree: unknown
  large: Uint8Array[]
}

const mark = "$tessro"
const maxInlineBytes = 32 * 1024
const maxInlineCharacters = 256 * 1024
const maxDepth = 1000

/**
 * Prepares a value for sending. With `textsApart`, large texts are also sent separately, such as an image in base64.
 * Within the JSON, 40 MB of it would block everything else for three seconds.
 */
export function packValue(value: unknown, textsApart = false): PackedValue {
  const large: Uint8Array[] = []

  const pack = (value: unknown, depth: number): unknown => {
    if (value === null || typeof value === "boolean") return value
    if (typeof value === "string") return packText(value)
    if (typeof value === "number") return isPlainNumber(value) ? value : special("number", numberText(value))
    if (value === undefined) return special("undefined")
    if (typeof value === "bigint") return special("bigint", String(value))
    if (typeof value !== "object") throw new TypeError(`A ${typeof value} cannot be sent.`)
    if (depth > maxDepth) throw new TypeError("A value that contains itself cannot be sent.")

    const packAll = (values: Iterable<unknown>) => Array.from(values, value => pack(value, depth + 1))
    if (Array.isArray(value)) return packAll(value)
    if (value instanceof Date) return special("date", value.getTime())
    if (value instanceof Map) return special("map", packAll([...value].flat()))
    if (value instanceof Set) return special("set", packAll(value))
    if (value instanceof Error) return special("error", value.message)
    if (value instanceof ArrayBuffer) return special("buffer", packBytes(new Uint8Array(value)))
    if (ArrayBuffer.isView(value)) {
      return special("bytes", packBytes(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)))
    }
    const copy: Record<string, unknown> = {}
    for (const [key, content] of Object.entries(value)) define(copy, key, pack(content, depth + 1))
    return Object.hasOwn(copy, mark) ? special("object", copy) : copy
  }

  const packText = (text: string) => {
    // Half of a surrogate pair can't be encoded in UTF-8.
    const isApart = textsApart && text.length > maxInlineCharacters && text.isWellFormed()
    return isApart ? special("text", packBytes(new TextEncoder().encode(text))) : text
  }

  const packBytes = (bytes: Uint8Array) =>
    bytes.length > maxInlineBytes ? large.push(bytes) - 1 : bytes.toBase64()

  return { tree: pack(value, 0), large }
}

/** Restores a sent value. Changes `tree` in place, so that a chat of thousands of messages isn't copied once more. */
export function unpackValue({ tree, large }: PackedValue): unknown {
  const unpack = (value: unknown): unknown => {
    if (value === null || typeof value !== "object") return value
    if (Object.hasOwn(value, mark) && Object.keys(value).length === 1) {
      return unpackSpecial((value as { [mark]: [string, never] })[mark])
    }
    return unpackContent(value as Record<string, unknown>)
  }

  /** `JSON.parse` has made even "__proto__" an own property, so the assignment is safe. */
  const unpackContent = (value: Record<string, unknown>) => {
    for (const key of Object.keys(value)) {
      const content = value[key]
      if (typeof content === "object") value[key] = unpack(content)
    }
    return value
  }

  const unpackBytes = (content: unknown) =>
    typeof content === "number" ? large[content]! : Uint8Array.fromBase64(content as string)

  const unpackSpecial = ([kind, content]: [string, never]): unknown => {
    switch (kind) {
      case "undefined":
        return undefined
      case "number":
        return Number(content)
      case "bigint":
        return BigInt(content)
      case "date":
        return new Date(content)
      case "map":
        return new Map(pairs((content as unknown[]).map(unpack)))
      case "set":
        return new Set((content as unknown[]).map(unpack))
      case "error":
        return new Error(content)
      case "buffer":
        return unpackBytes(content).slice().buffer
      case "bytes":
        return unpackBytes(content)
      case "text":
        return new TextDecoder("utf-8", { ignoreBOM: true }).decode(unpackBytes(content))
      default:
        return unpackContent(content)
    }
  }

  return unpack(tree)
}

const special = (kind: string, content?: unknown) => ({ [mark]: [kind, content] })

const isPlainNumber = (value: number) => Number.isFinite(value) && !Object.is(value, -0)
const numberText = (value: number) => (value === 0 ? "-0" : String(value))

/** Sets a property. "__proto__" must not change the prototype. */
function define(target: object, key: string, value: unknown): void {
  if (key === "__proto__")
    Object.defineProperty(target, key, { value, enumerable: true, writable: true, configurable: true })
  else (target as Record<string, unknown>)[key] = value
}

function pairs(values: unknown[]): [unknown, unknown][] {
  return Array.from({ length: values.length / 2 }, (_, i) => [values[2 * i], values[2 * i + 1]])
}
