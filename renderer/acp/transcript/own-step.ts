import { messageText } from "../../core/message-text.ts"

/**
 * The gateway shows its own steps like the work of a tool (`gateway/agent/wait-shown.ts`), with the reason as output: a
 * pause, or that another model is asked.
 */
export const isOwnStep = (title: string): boolean => /^(wait|ask instead): /.test(title)

/** What other tools do is shown as it is. */
export const toolTitle = (title: string): string => (isOwnStep(title) ? messageText(title) : title)
