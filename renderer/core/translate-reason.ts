import i18next from "i18next"
import english from "../locales/extra/en.json"

/**
 * `channels:reasons` is about messengers, `chat:reasons` about failed runs and requests to models, and `setup:reasons`
 * about the setup wizard.
 */
type Namespace = "channels" | "chat" | "setup"

/**
 * Translates a sentence in which the gateway or the main process gives a reason. It arrives in English, since logs and
 * other clients need it so, and is recognised by its text in `locales/extra/en.json`. An unknown one is returned
 * unchanged.
 */
export function translateReason(message: string, namespace: Namespace): string {
  if (i18next.language === "en") return message
  const sentence = message.replace(/^Error: /, "")
  for (const [key, text] of Object.entries(english[namespace].reasons)) {
    const found = patternOf(text).exec(sentence)
    if (!found) continue
    const { reason, ...named } = found.groups ?? {}
    // A reason can contain another one, as a sentence of its own.
    const replace = reason === undefined ? named : { ...named, reason: translateReason(reason, namespace) }
    return i18next.t(`${namespace}:reasons.${key}` as "chat:reasons.broke", { replace })
  }
  return message
}

/**
 * Patterns for the placeholders that need one. All others match within a line only, so that other people's text is
 * seldom mistaken for a known sentence.
 */
const placeholderPatterns: Record<string, string> = {
  words: "[^]*?",
  reason: "[^]*?",
  status: "\\d{3}",
  times: "\\d+",
  seconds: "\\d+",
  tokens: "\\d+",
  size: "\\d+",
}

const patterns = new Map<string, RegExp>()

/** Returns the pattern for a sentence with placeholders: "No connection to {{name}}" matches any name. */
export function patternOf(text: string): RegExp {
  const cached = patterns.get(text)
  if (cached) return cached
  const plain = text.replace(/[.*+?^$()|[\]\\]/g, "\\$&")
  const source = plain.replace(
    /{{(\w+)}}/g,
    (_, name: string) => `(?<${name}>${placeholderPatterns[name] ?? ".*?"})`,
  )
  const pattern = new RegExp(`^${source}$`)
  patterns.set(text, pattern)
  return pattern
}
