import i18next from "i18next"
import { extractMessageText } from "../../chat-state/message-text/display-text.ts"
import type { QuestionEntry } from "../../chat-view/page/question-directory.tsx"
import type { Conversation } from "./conversation.ts"

export interface Question extends QuestionEntry {
  /** The index of the question's message in the chat. */
  index: number
}

const maxTitleLength = 64
const maxEntries = 300

function titleOf(text: string, number: number): string {
  const line = text.slice(0, 10_000).replace(/\s+/g, " ").trim()
  if (!line) return i18next.t("chat:questionDirectory.fallback", { number })
  return line.length > maxTitleLength ? `${line.slice(0, maxTitleLength)}…` : line
}

/** Returns the user's first questions, in order. */
export const questionsOf = ({ turns }: Pick<Conversation, "turns">): Question[] =>
  turns.slice(0, maxEntries).map(({ turn, start, rows }, number) => ({
    key: rows[0]!.key,
    index: start,
    title: titleOf(extractMessageText(turn.question), number + 1),
  }))
