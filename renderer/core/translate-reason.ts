import i18next from "i18next"
import english from "../locales/extra/en.json"

/**
 * `channels:reasons` holds what is told of messengers, `chat:reasons` why a run or a request to a model failed, and
 * `setup:reasons` why the first steps did.
 */
type Namespace = "channels" | "chat" | "setup"

/**
 * A reason in the page's language. It comes in English, as logs and other clients read it, and this text finds the
 * translation; what isn't known here stays as it is.
 */
export function translateReason(told: string, namespace: Namespace): string {
  if (i18next.language === "en") return told
  const sentence = told.replace(/^Error: /, "")
  for (const [key, text] of Object.entries(english[namespace].reasons)) {
    const found = patternOf(text).exec(sentence)
    if (!found) continue
    const { reason, ...named } = found.groups ?? {}
    // A sentence of its own within the other.
    const replace = reason === undefined ? named : { ...named, reason: translateReason(reason, namespace) }
    return i18next.t(`${namespace}:reasons.${key}` as "chat:reasons.broke", { replace })
  }
  return told
}

/** All else that a sentence names is on one line. So the words of others are seldom taken for ours. */
const forms: Record<string, string> = {
  words: "[^]*?",
  reason: "[^]*?",
  status: "\\d{3}",
  times: "\\d+",
  seconds: "\\d+",
  tokens: "\\d+",
  size: "\\d+",
}

const patterns = new Map<string, RegExp>()

/** "No connection to {{name}}" fits for every name. */
export function patternOf(text: string): RegExp {
  const known = patterns.get(text)
  if (known) return known
  const plain = text.replace(/[.*+?^$()|[\]\\]/g, "\\$&")
  const source = plain.replace(/{{(\w+)}}/g, (_, name: string) => `(?<${name}>${forms[name] ?? ".*?"})`)
  const pattern = new RegExp(`^${source}$`)
  patterns.set(text, pattern)
  return pattern
}
