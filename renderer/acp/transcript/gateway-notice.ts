import { translateMessage } from "../../core/translate-message.ts"

/**
 * Whether a tool call is a notice of the gateway: that it pauses (`waitWithNotice` there), or that another model
 * answers (`tellStandIn`). The output of such a call is the reason.
 */
export const isGatewayNotice = (title: string): boolean => /^(wait|ask instead): /.test(title)

/** Translates the title of a gateway's notice. Titles of other tools stay as they are. */
export const toolTitle = (title: string): string => (isGatewayNotice(title) ? translateMessage(title) : title)
