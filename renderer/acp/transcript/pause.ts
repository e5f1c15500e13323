import { messageText } from "../../core/translate-message.ts"

/**
 * The gateway shows its own pauses like the work of a tool (`gateway/agent/wait-with-notice.ts`), with the reason as
 * output.
 */
export const isPause = (title: string): boolean => title.startsWith("wait: ")

/** What other tools do is shown as it is. */
export const toolTitle = (title: string): string => (isPause(title) ? messageText(title) : title)
