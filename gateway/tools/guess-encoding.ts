import { detectAll } from "jschardet"

/** Of languages that are written in the letters a to z and some more, with how much each counts: many fit nearly as well. */
const latin: Record<string, number> = { "Windows-1252": 3, "Windows-1254": 2.5, "Windows-1250": 2 }
const others = [
  ...["GB18030", "Big5", "CP932", "CP949", "EUC-JP"],
  ...["Windows-1251", "KOI8-R", "Windows-1253", "Windows-1255", "Windows-1256", "CP874"],
]
/** What `TextDecoder` calls otherwise. */
const names: Record<string, string> = { CP932: "Shift_JIS", CP949: "EUC-KR", CP874: "windows-874" }

const foreign = /[^\0-\x7f]+/g
const wellFormed =
  /(?<![^\0-\x7f])(?:[\xc2-\xdf][\x80-\xbf]|[\xe0-\xef][\x80-\xbf]{2}|[\xf0-\xf4][\x80-\xbf]{3})+/g

/**
 * In which encoding a text has to be read, by its name for `TextDecoder` and iconv. Offices, banks and spreadsheets still
 * save texts as their country did before there was UTF-8. The gateway and the application both have this file.
 */
export function guessEncoding(bytes: Uint8Array): string {
  // From the first word with a foreign letter on.
  const start = Math.max(0, bytes.findIndex(byte => byte > 127) - 20)
  const part = bytes.subarray(start, start + 8192)
  // Each sign is a byte here.
  const text = String.fromCharCode(...part)
  // Some of its letters may be lost, where it was cut or put together.
  if (countIn(text, wellFormed) > countIn(text, foreign) / 2) return "UTF-8"

  // "Größe" has its foreign letters among others, and "Цена" or "价格" has nothing else. Nowhere do the signs in front of
  // "@" belong to a foreign letter, and "à" alone tells nothing.
  const words = (text.match(/[^\0-?]{2,}/g) ?? []).filter(word => countIn(word, foreign)).join("")
  const isLatin = countIn(words, foreign) <= words.length / 2
  const found = detectAll(part, {
    detectEncodings: isLatin ? Object.keys(latin) : others,
    minimumThreshold: 0,
  }).map(({ encoding, confidence }) => {
    const name = encoding ?? "Windows-1252"
    return { name, weight: confidence * (latin[name] ?? 1) }
  })
  const { name } = found.toSorted((one, other) => other.weight - one.weight)[0]!
  // Banks have the euro where Windows has a sign that nobody writes.
  if (name === "Windows-1252" && text.includes("\xa4")) return "ISO-8859-15"
  return names[name] ?? name.replace("W", "w")
}

const countIn = (text: string, letters: RegExp) => (text.match(letters) ?? []).join("").length
