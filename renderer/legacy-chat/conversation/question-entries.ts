import i18next from "i18next"
import { extractMessageText } from "../../chat-state/message-text/display-text.ts"
import type { PromptEntry } from "../../chat-view/page/question-directory.tsx"
import type { Conversation } from "./conversation.ts"

export interface Entry extends PromptEntry {
  /** The index of the prompt among the chat's messages. */
  index: number
}

const maxTitleLength = 64
const maxEntries = 300

function titleOf(text: string, number: number): string {
  const line = text.slice(0, 10_000).replace(/\s+/g, " ").trim()
  if (!line) return i18next.t("chat:questionDirectory.fallback", { number })
  return line.length > maxTitleLength ? `${line.slice(0, maxTitleLength)}…` : line
}

/** Returns the entries of the question directory: the user's first prompts, in order. */
export const questionEntries = ({ turns }: Pick<Conversation, "turns">): Entry[] =>
  turns.slice(0, maxEntries).map(({ turn, start, rows }, number) => ({
    key: rows[0]!.key,
    index: start,
    title: titleOf(extractMessageText(turn.prompt), number + 1),
  }))
