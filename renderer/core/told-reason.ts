import i18next from "i18next"
import english from "../locales/extra/en.json"

/** `channels:reasons` holds what is told of messengers, `chat:reasons` why a run or a request to a model failed. */
type Namespace = "channels" | "chat"

/**
 * A reason in the page's language. It comes in English, as logs and other clients read it, and this text finds the
 * translation; what isn't known here stays as it is.
 */
export function translateReason(told: string, namespace: Namespace): string {
  for (const [key, text] of Object.entries(english[namespace].reasons)) {
    const found = patternOf(text).exec(told)
    if (!found) continue
    const { reason, ...named } = found.groups ?? {}
    // A sentence of its own within the other.
    const replace = reason === undefined ? named : { ...named, reason: translateReason(reason, namespace) }
    return i18next.t(`${namespace}:reasons.${key}` as "chat:reasons.broke", { replace })
  }
  return told
}

/** "No connection to {{name}}" fits for every name. */
export function patternOf(text: string): RegExp {
  const plain = text.replace(/[.*+?^$()|[\]\\]/g, "\\$&")
  return new RegExp(`^${plain.replace(/{{(\w+)}}/g, "(?<$1>.*?)")}$`, "s")
}
