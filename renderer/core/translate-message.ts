import i18next from "i18next"
import { translateReason } from "./translate-reason.ts"

const ownMessage = /^chat:acp\.\w+$/

/**
 * Our own messages are kept as the keys of their texts, so that they follow the language. The gateway's reasons come as
 * sentences and are translated; others stay as they came.
 */
export const messageText = (message: string): string =>
  ownMessage.test(message) ? i18next.t(message as "chat:acp.runCancelled") : translateReason(message, "chat")
