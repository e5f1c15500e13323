import i18next from "i18next"

const ownMessage = /^chat:acp\.\w+$/

/** Our own messages are kept as the keys of their texts, so that they follow the language. Others stay as they came. */
export const messageText = (message: string): string =>
  ownMessage.test(message) ? i18next.t(message as "chat:acp.runCancelled") : message
