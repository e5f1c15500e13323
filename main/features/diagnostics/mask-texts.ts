import { maskSecrets } from "../../core/mask-secrets.ts"

const personalData = [
  // A login in a URL: finds `anna:pass` in `http://anna:pass@proxy`, but nothing in `https://example.com/@anna`.
  /(?<=:\/\/)[^\s/?#"'<>]+(?=@)/g,
  // The phone number of the person that the user writes with: finds `49176` in
  // `agent:main:whatsapp:default:direct:49176`.
  /(?<=:(?:direct|group):)[^\s"'\\]+/g,
  // A provider's error message, up to the next line of the log: some quote what the user wrote.
  /(?<= answered \d{3}: ).*?(?=\n\[?\d{4}-\d\d-|$)/gs,
]

/**
 * Returns a copy of a value, in whose texts the given secrets, anything that looks like a secret, and personal data are
 * masked.
 */
export function maskTexts<Value>(value: Value, secrets: string[]): Value {
  // Longer secrets come first, since a shorter one may be a part of them.
  const alternatives = secrets.toSorted((one, other) => other.length - one.length).map(patternFor)
  const known = alternatives.length ? new RegExp(alternatives.join("|"), "g") : undefined
  const mask = (text: string) =>
    personalData.reduce(
      (rest, pattern) => rest.replace(pattern, "[redacted]"),
      maskSecrets(known ? text.replace(known, "[redacted]") : text),
    )
  return JSON.parse(JSON.stringify(value), (_key, part) => (typeof part === "string" ? mask(part) : part))
}

/**
 * Returns a pattern for a secret. Logs quote requests and responses, so each character can be escaped as in JSON or in
 * a URL, even twice.
 */
const patternFor = (secret: string) =>
  Array.from(secret.toWellFormed(), character => {
    if (/[\w-]/.test(character)) return character
    const inJson = JSON.stringify(character).slice(1, -1).replace(/^\\/, "")
    const inAddress = [...Buffer.from(character)].map(byte => `%(?:25)?${byte.toString(16).padStart(2, "0")}`)
    return `(?:${RegExp.escape(character)}|\\\\{1,3}${RegExp.escape(inJson)}|(?i:${inAddress.join("")}))`
  }).join("")
