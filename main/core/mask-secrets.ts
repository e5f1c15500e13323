import { getPlatformApiKey } from "../lumarix/key-store.ts"

/** Letters and digits mixed: words, numbers and names of files are no secrets. */
const random = String.raw`(?=[A-Za-z]*\d)(?=\d*[A-Za-z])[A-Za-z0-9]{8,}`
/** Up to the value; the quotes may be those of JSON within JSON. */
const named = String.raw`(?:(?:api|access|secret)[-_ ]?key|token|secret|password)["'\\]{0,4}\s{0,2}[:=]\s{0,2}["'\\]{0,4}`
const pathOrCall = String.raw`[.~]*/|[\w.]*\(`

/** How secrets look, whoever gave them out. */
const lookalikes = [
  new RegExp(String.raw`(?<![A-Za-z0-9])sk-(?=[\w-]{0,100}?${random})[\w-]{8,}`, "g"),
  /(?<![A-Za-z0-9])(?:AIza|gh[a-z]_|github_pat_)[\w-]{30,}/g,
  // A Telegram bot's.
  /(?<!\d)\d{6,12}:[\w-]{35}(?![\w-])/g,
  /(?<=\bbearer\s{1,3})(?=\S*\d|\S{32,})[\w.~+/=-]{8,}/gi,
  new RegExp(`(?<=${named})(?!${pathOrCall})(?=[\\w.~+/:=-]{0,100}?${random})[\\w.~+/:=-]+`, "gi"),
]

/** For texts that may quote a request: providers repeat the key that they refuse. */
export function maskSecrets(text: string): string {
  const masked = lookalikes.reduce((rest, pattern) => rest.replace(pattern, "[redacted]"), text)
  const platformKey = getPlatformApiKey()
  return platformKey ? masked.replaceAll(platformKey, "[redacted]") : masked
}
