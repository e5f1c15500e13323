import { messageText } from "../../core/translate-message.ts"

/**
 * The gateway shows its own steps like the work of a tool (`waitWithNotice` in the gateway), with the reason as output: a
 * pause, or that another model is asked.
 */
export const isOwnStep = (title: string): boolean => /^(wait|ask instead): /.test(title)

/** What other tools do is shown as it is. */
export const toolTitle = (title: string): string => (isOwnStep(title) ? messageText(title) : title)
