import type { TFunction } from "i18next"
import english from "../../locales/extra/en.json"

const { askingTools, doubts } = english.chat.acp
const knownDoubts = Object.entries(doubts) as [keyof typeof doubts, string][]

/**
 * Translates the title of a gateway's question (`requirePermission` there): the tool's name, and the reasons for
 * asking, in brackets at the end. What the tool will do stays as it is.
 */
export function questionTitle(title: string, t: TFunction<"chat">): string {
  const toolName = (tool: string) =>
    Object.hasOwn(askingTools, tool) ? t(`acp.askingTools.${tool as keyof typeof askingTools}`) : tool
  const doubtText = (reason: string) => {
    const key = knownDoubts.find(([, text]) => text === reason)?.[0]
    return key ? t(`acp.doubts.${key}`) : reason
  }
  return title
    .replace(/^\w+(?=: )/, toolName)
    .replace(/(?<=\n\()[^\n]+(?=\)$)/, reasons => reasons.split("; ").map(doubtText).join("; "))
}
