import i18next from "i18next"
import { typedPrompt } from "../../chat-state/message-text/typed-prompt.ts"
import type { QuestionEntry } from "../../chat-view/page/question-directory.tsx"
import type { AcpMessageSegment, AcpTimeline } from "../timeline/types.ts"
import { oneLine } from "../transcript/turn-steps.ts"

const maxTitleLength = 64
export const noQuestions: readonly QuestionEntry[] = []

let last: {
  timeline?: AcpTimeline
  questions: readonly AcpMessageSegment[]
  language: string
  entries: readonly QuestionEntry[]
} = { questions: [], language: "", entries: noQuestions }

/** Returns the user's messages, in order. Returns the same list while only replies change, which saves a rendering. */
export function questionEntries(timeline: AcpTimeline): readonly QuestionEntry[] {
  const { language } = i18next
  // Called on each change of the session store, even if the timeline is the same.
  if (timeline === last.timeline && language === last.language) return last.entries
  const questions: AcpMessageSegment[] = []
  for (const id of timeline.itemOrder) {
    const item = timeline.itemsById.get(id)
    if (item?.kind === "message-segment" && item.role === "user" && !item.withdrawn) questions.push(item)
  }
  const isSame =
    last.language === language &&
    last.questions.length === questions.length &&
    questions.every((question, index) => question === last.questions[index])
  const entries = isSame
    ? last.entries
    : questions.map((question, index) => ({ key: question.id, title: titleOf(question, index + 1) }))
  last = { timeline, questions, language, entries }
  return entries
}

function titleOf({ parts }: AcpMessageSegment, number: number): string {
  for (const part of parts) {
    if (part.kind === "markdown" && part.text.trim()) return oneLine(typedPrompt(part.text), maxTitleLength)
  }
  return i18next.t("chat:questionDirectory.fallback", { number })
}
