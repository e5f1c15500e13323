import { translateMessage } from "../../core/translate-message.ts"

/**
 * Whether a tool call only shows what the gateway does: that it pauses (`pauseBeforeRetry` there), or that a fallback
 * model takes over (`notifyFallback`). The output of such a call is the reason.
 */
export const isStatusCall = (title: string): boolean => /^(wait|ask instead): /.test(title)

/** Translates the title of such a call. Titles of tools stay as they are. */
export const toolTitle = (title: string): string => (isStatusCall(title) ? translateMessage(title) : title)
