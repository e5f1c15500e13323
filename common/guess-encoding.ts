import { analyse } from "chardet"

const wellFormed =
  /(?<![^\0-\x7f])(?:[\xc2-\xdf][\x80-\xbf]|[\xe0-\xef][\x80-\xbf]{2}|[\xf0-\xf4][\x80-\xbf]{3})+/g
/** Of languages that are written in the letters a to z and some more. */
const european = /^(ISO-8859-[129]|windows-125[024])$/
const others = /^(GB|Big5|EUC|Shift|KOI|ISO-8859-[78]$|windows-(1251|1253|1255|1256|874))/
/** Of several that fit as well, the one that most people have. */
const likely = /^(GB18030|ISO-8859-1|windows-1252)$/

/**
 * In which encoding a text has to be read, by its name for `TextDecoder` and iconv. Offices, banks and spreadsheets still
 * save texts as their country did before there was UTF-8. The gateway and the application both have this file.
 */
export function guessEncoding(bytes: Uint8Array): string {
  const start = bytes.findIndex(byte => byte > 127)
  // Each sign is a byte here.
  const text = String.fromCharCode(...bytes.subarray(start, start + 16_384))
  const foreign = text.match(/[^\0-\x7f]+/g) ?? []
  // Some of its letters may be lost, where it was cut or put together.
  if ((text.match(wellFormed) ?? []).join("").length > foreign.join("").length / 2) return "UTF-8"

  // "Größe" has its foreign letters among others, and "Цена" or "价格" has nothing else.
  const isEuropean = foreign.filter(letters => letters.length > 2).length <= foreign.length / 5
  // One or two foreign letters tell nothing of a language.
  const matches = isEuropean && foreign.length < 3 ? [] : analyse(sampleOf(text, isEuropean))
  const fitting = matches.filter(({ name }) => (isEuropean ? european : others).test(name))
  const best = fitting.filter(({ confidence }) => confidence === fitting[0]!.confidence)
  const name = (best.find(one => likely.test(one.name)) ?? best[0])?.name ?? "windows-1252"
  if (name !== "ISO-8859-1" && name !== "windows-1252") return name
  // Banks have the euro where the other one has a sign that nobody writes.
  return text.includes("\xa4") ? "ISO-8859-15" : "windows-1252"
}

/** The words with foreign letters: the English ones of a program would hide the language. */
function sampleOf(text: string, isEuropean: boolean): Uint8Array {
  // Nowhere do the signs in front of "@" belong to a foreign letter.
  const words = text.split(/[\0-?]+/).filter(word => /[^\0-\x7f]/.test(word))
  const sample = `${words.join(" ").slice(0, 2048)} `
  // Of a few Chinese letters alone the package is never sure.
  const longer = isEuropean ? sample + text.slice(0, 512) : sample.repeat(Math.ceil(100 / sample.length))
  return Uint8Array.from(longer, letter => letter.charCodeAt(0))
}
