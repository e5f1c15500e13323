import { getPlatformApiKey } from "../lumarix/key-store.ts"

/** Mixed letters and digits: finds `a1b2c3d4`, but neither `abcdefgh` nor `12345678`. */
const random = String.raw`(?=[A-Za-z]*\d)(?=\d*[A-Za-z])[A-Za-z0-9]{8,}`
/** What stands before a named value, such as `token=`. The quotes can be escaped, as in JSON within JSON. */
const named = String.raw`(?:(?:api|access|secret)[-_ ]?key|token|secret|password)["'\\]{0,4}\s{0,2}[:=]\s{0,2}["'\\]{0,4}`
const pathOrCall = String.raw`[.~]*/|[\w.]*\(`

/** Patterns for secrets, whoever issued them. */
const secretPatterns = [
  // OpenAI and others: finds `sk-proj-a1b2c3d4e5`, but not the folder `sk-learn-demo-2024`.
  new RegExp(String.raw`(?<![A-Za-z0-9])sk-(?=[\w-]{0,100}?${random})[\w-]{8,}`, "g"),
  // Google and GitHub.
  /(?<![A-Za-z0-9])(?:AIza|gh[a-z]_|github_pat_)[\w-]{30,}/g,
  // Telegram bots.
  /(?<!\d)\d{6,12}:[\w-]{35}(?![\w-])/g,
  // Finds the token in "Bearer eyJhbG9y1", but nothing in "bearer authentication", which is short and has no digit.
  /(?<=\bbearer\s{1,3})(?=\S*\d|\S{32,})[\w.~+/=-]{8,}/gi,
  // Finds the value in "token: a1b2c3d4e5", but neither the path in "secret: /run/secrets/database1" nor a call.
  new RegExp(`(?<=${named})(?!${pathOrCall})(?=[\\w.~+/:=-]{0,100}?${random})[\\w.~+/:=-]+`, "gi"),
]

/**
 * Masks everything that looks like a secret, for log lines and errors that may quote a request, since providers repeat
 * the key that they reject. If the secret is known, use `maskKnownSecrets`, and for the error output of a process,
 * which may contain whole requests, `redactDiagnosticText`.
 */
export function maskSecrets(text: string): string {
  const masked = secretPatterns.reduce((rest, pattern) => rest.replace(pattern, "[redacted]"), text)
  const platformKey = getPlatformApiKey()
  return platformKey ? masked.replaceAll(platformKey, "[redacted]") : masked
}
