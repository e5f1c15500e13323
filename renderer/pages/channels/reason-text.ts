import { patternOf, translateReason } from "../../core/translate-reason.ts"
import english from "../../locales/extra/en.json"

/**
 * Why a messenger isn't connected, in the page's language. "Connection error: No connection to Telegram" is two reasons.
 */
export const reasonText = (told: string): string =>
  told
    .split(": ")
    .map(part => translateReason(part, "channels"))
    .join(": ")

/** Whether this is only a matter of time. */
export const isPassing = (told: string): boolean => patternOf(english.channels.reasons.afterAgents).test(told)
