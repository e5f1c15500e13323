import { patternOf, translateReason } from "../../core/translate-reason.ts"
import english from "../../locales/extra/en.json"

/**
 * Translates the reason why a messenger isn't connected. "Connection error: No connection to Telegram" is two reasons.
 */
export const reasonText = (reason: string): string =>
  reason
    .split(": ")
    .map(part => translateReason(part, "channels"))
    .join(": ")

/** Whether the messenger only waits for working agents to finish, and connects automatically afterwards. */
export const waitsForAgents = (reason: string): boolean =>
  patternOf(english.channels.reasons.afterAgents).test(reason)
