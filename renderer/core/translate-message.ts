import i18next from "i18next"
import { translateReason } from "./translate-reason.ts"

const translationKey = /^chat:acp\.\w+$/

/**
 * Translates a message of a chat. The page's own messages are stored as keys below `chat:acp`, so that they follow the
 * language. Sentences of the gateway and the main process are translated with `translateReason`, which knows those in
 * `chat.reasons`, and returns others unchanged.
 */
export const translateMessage = (message: string): string =>
  translationKey.test(message)
    ? i18next.t(message as "chat:acp.runCancelled")
    : translateReason(message, "chat")
