import i18next from "i18next"

/**
 * Why a messenger isn't connected, in the page's language. The reason comes in English, and this text finds the
 * translation; what isn't known here stays as it is. "Connection error: No connection to Telegram" is two of them.
 */
export const reasonText = (told: string): string => told.split(": ").map(translate).join(": ")

/** Whether this is only a matter of time. */
export const isPassing = (told: string): boolean => patternOf(known().afterAgents!).test(told)

const known = (): Record<string, string> => i18next.getResource("en", "channels", "reasons")

function translate(told: string): string {
  for (const [key, english] of Object.entries(known())) {
    const found = patternOf(english).exec(told)
    if (found) return i18next.t(`channels:reasons.${key as "blocked"}`, { replace: found.groups })
  }
  return told
}

/** "No connection to {{name}}" fits for every name. */
function patternOf(text: string): RegExp {
  const plain = text.replace(/[.*+?^$()|[\]\\]/g, "\\$&")
  return new RegExp(`^${plain.replace(/{{(\w+)}}/g, "(?<$1>.*)")}$`)
}
