import { detectAll } from "jschardet"

/**
 * Encodings of Latin scripts, with the factor for jschardet's confidence: it often finds several nearly equally likely,
 * and then the most common one should win.
 */
const latinWeights: Record<string, number> = { "Windows-1252": 3, "Windows-1254": 2.5, "Windows-1250": 2 }
const otherEncodings = [
  ...["GB18030", "Big5", "CP932", "CP949", "EUC-JP"],
  ...["Windows-1251", "KOI8-R", "Windows-1253", "Windows-1255", "Windows-1256", "CP874"],
]
/** The names that `TextDecoder` has for some of jschardet's encodings. */
const decoderNames: Record<string, string> = { CP932: "Shift_JIS", CP949: "EUC-KR", CP874: "windows-874" }

const nonAscii = /[^\0-\x7f]+/g
// Valid UTF-8 beyond ASCII, with one character per byte: finds "Ã¤" (the bytes of "ä"), but not "ä" itself (a byte of
// Windows-1252).
const validUtf8 =
  /(?<![^\0-\x7f])(?:[\xc2-\xdf][\x80-\xbf]|[\xe0-\xef][\x80-\xbf]{2}|[\xf0-\xf4][\x80-\xbf]{3})+/g

/**
 * Returns the encoding of a text, by a name that `TextDecoder` and iconv know. Offices, banks and spreadsheets still
 * save files in the encodings that their countries used before UTF-8. The gateway and the application each have a copy
 * of this file.
 */
export function guessEncoding(bytes: Uint8Array): string {
  // Starts shortly before the first character beyond ASCII.
  const start = Math.max(0, bytes.findIndex(byte => byte > 127) - 20)
  const part = bytes.subarray(start, start + 8192)
  // One character per byte.
  const text = String.fromCharCode(...part)
  // UTF-8 can have invalid bytes where it was truncated, or joined from several texts.
  if (countIn(text, validUtf8) > countIn(text, nonAscii) / 2) return "UTF-8"

  // In Latin scripts, most letters of a word are ASCII, as in "Größe". In others, none is, as in "Цена" or "价格". Words
  // consist of bytes from "@" on, since lower ones are hardly ever a part of another character. A single "à" says
  // nothing about the script, and neither does a word like "été" or "âgé".
  const words = (text.match(/[^\0-?]{2,}/g) ?? [])
    .filter(word => countIn(word, nonAscii) && !/^\W[a-z]\W$/i.test(word))
    .join("")
  const isLatin = countIn(words, nonAscii) <= words.length / 2
  const encodings = isLatin ? Object.keys(latinWeights) : otherEncodings
  const detect = (bytes: Uint8Array, detectEncodings: string[]) =>
    detectAll(bytes, { detectEncodings, minimumThreshold: 0 })
  const all = detect(part, encodings)
  // jschardet hardly recognises words in capitals, such as "ИТОГО", so it also gets them in small letters. Only texts
  // in capitals are changed: otherwise, a few Chinese words, such as a file of one line, would turn into Russian ones.
  const areMostly = (letters: RegExp) => countIn(words, letters) > words.length / 2
  if (isLatin) {
    if (areMostly(/[A-Z\xc0-\xde]+/g)) all.push(...detect(part.map(toLowerCase), encodings))
  } else if (areMostly(/[\xc0-\xdf]+/g)) {
    all.push(...detect(part.map(toLowerCase), ["Windows-1251", "Windows-1253"]))
  } else if (areMostly(/[\xe0-\xff]+/g) && words.length > 30) {
    // These bytes are also the small letters of other encodings, so a few words aren't enough.
    all.push(...detect(part.map(toLowerCaseInKoi8), ["KOI8-R"]))
  }
  const found = all.map(({ encoding, confidence }) => {
    const name = encoding ?? "Windows-1252"
    return { name, weight: confidence * (latinWeights[name] ?? 1) }
  })
  const { name } = found.toSorted((one, other) => other.weight - one.weight)[0]!
  // This byte is the euro sign for banks, and in Windows-1252 "¤", which nobody writes.
  if (name === "Windows-1252" && text.includes("\xa4")) return "ISO-8859-15"
  return decoderNames[name] ?? name.replace("W", "w")
}

/** Makes Latin, Russian and Greek letters small, which are at the same distance in most encodings. */
function toLowerCase(byte: number): number {
  if ((byte > 0x40 && byte < 0x5b) || (byte >= 0xc0 && byte < 0xe0)) return byte + 32
  // "Š", "Ś", "Ť", "Ž", "Ź", "Ł", "Ş" and "Ż" in Windows-1250.
  if ((byte > 0x89 && byte < 0x90) || byte === 0xa3 || byte === 0xaa || byte === 0xaf) return byte + 16
  return byte
}

/** In KOI8-R, the capitals follow the small letters. */
const toLowerCaseInKoi8 = (byte: number) => (byte >= 0xe0 ? byte - 32 : byte)

const countIn = (text: string, letters: RegExp) => (text.match(letters) ?? []).join("").length
