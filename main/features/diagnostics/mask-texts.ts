import { maskSecrets } from "../../core/mask-secrets.ts"

const personal = [
  // The login in an address.
  /(?<=:\/\/)[^\s/?#"'<>]+(?=@)/g,
  // Whom the user writes with: the key of a chat in a messenger holds their number.
  /(?<=:(?:direct|group):)[^\s"'\\]+/g,
  // The words of a provider that refuses a request, up to the log's next line: some quote what the user wrote.
  /(?<= answered \d{3}: ).*?(?=\n\[?\d{4}-\d\d-|$)/gs,
]

/** A copy of a value in which every text is without the given secrets, and without what looks like one or is personal. */
export function maskTexts<Value>(value: Value, secrets: string[]): Value {
  // The longest first: a shorter one may be a part of it.
  const alternatives = secrets.toSorted((one, other) => other.length - one.length).map(anySpelling)
  const known = alternatives.length ? new RegExp(alternatives.join("|"), "g") : undefined
  const mask = (text: string) =>
    personal.reduce(
      (rest, pattern) => rest.replace(pattern, "[redacted]"),
      maskSecrets(known ? text.replace(known, "[redacted]") : text),
    )
  return JSON.parse(JSON.stringify(value), (_key, part) => (typeof part === "string" ? mask(part) : part))
}

/** Logs quote requests and answers: a sign may stand there as in JSON or in an address, even twice over. */
const anySpelling = (secret: string) =>
  Array.from(secret.toWellFormed(), sign => {
    if (/[\w-]/.test(sign)) return sign
    const inJson = JSON.stringify(sign).slice(1, -1).replace(/^\\/, "")
    const inAddress = [...Buffer.from(sign)].map(byte => `%(?:25)?${byte.toString(16).padStart(2, "0")}`)
    return `(?:${RegExp.escape(sign)}|\\\\{1,3}${RegExp.escape(inJson)}|(?i:${inAddress.join("")}))`
  }).join("")
