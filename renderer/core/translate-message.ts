import i18next from "i18next"
import { translateReason } from "./translate-reason.ts"

const translationKey = /^chat:acp\.\w+$/

/**
 * Translates a message. The page's own messages are stored as translation keys, so that they follow the language. Known
 * sentences of the gateway and the main process are recognised by their English text, and anything else is returned
 * unchanged.
 */
export const translateMessage = (message: string): string =>
  translationKey.test(message)
    ? i18next.t(message as "chat:acp.runCancelled")
    : translateReason(message, "chat")
