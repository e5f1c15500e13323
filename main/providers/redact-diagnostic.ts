import { maskSecrets } from "../core/mask-secrets.ts"

const quoted = `"[^"]*"|'[^']*'`
const token = `[^\\s,;}]+`

const requestBody = /\brequest[-_ ]?body\b\s*[:=].*$/is
const authorization = new RegExp(
  `((["']?)\\bauthorization\\2\\s*[:=]\\s*)(?:${quoted}|(?:basic|bearer)\\s+${token}|${token})`,
  "gi",
)
const scheme = new RegExp(`\\b(basic|bearer)\\s+(?:${quoted}|${token})`, "gi")
/** Finds `OPENAI_API_KEY=sk-123` and `clientSecret: 'x y'`, but not "2 tokens left". */
const namedSecret = new RegExp(
  `(["']?)(?<![\\w-])([\\w-]*(?:api[-_]?key|token|password|secret)[\\w-]*)\\1\\s*[:=]\\s*(?:${quoted}|[^\\s,;]+)`,
  "gi",
)

/** Returns a log line without credentials and request bodies, and with URLs shortened to their origin. */
export function redactDiagnosticText(text: string): string {
  const redacted = text
    .replace(/https?:\/\/[^\s<>"']+/gi, url => URL.parse(url)?.origin ?? "[REDACTED_URL]")
    .replace(requestBody, "request-body=[REDACTED]")
    .replace(authorization, "$1[REDACTED]")
    .replace(scheme, "$1 [REDACTED]")
    .replace(namedSecret, "$2=[REDACTED]")
  return maskSecrets(redacted)
}
