import i18next from "i18next"
import { typedPrompt } from "../../chat-state/message-text/typed-prompt.ts"
import type { PromptEntry } from "../../chat-view/page/question-directory.tsx"
import type { AcpMessageSegment, AcpTimeline } from "../timeline/types.ts"
import { oneLine } from "../transcript/turn-steps.ts"

const maxTitleLength = 64
export const noEntries: readonly PromptEntry[] = []

let last: {
  timeline?: AcpTimeline
  prompts: readonly AcpMessageSegment[]
  language: string
  entries: readonly PromptEntry[]
} = { prompts: [], language: "", entries: noEntries }

/**
 * Returns the entries of the question directory: the user's prompts, in order. While only replies change, returns the
 * same list, which saves a rendering.
 */
export function questionEntries(timeline: AcpTimeline): readonly PromptEntry[] {
  const { language } = i18next
  // Called on each change of the session store, even if the timeline is the same.
  if (timeline === last.timeline && language === last.language) return last.entries
  const prompts: AcpMessageSegment[] = []
  for (const id of timeline.itemOrder) {
    const item = timeline.itemsById.get(id)
    if (item?.kind === "message-segment" && item.role === "user" && !item.withdrawn) prompts.push(item)
  }
  const isSame =
    last.language === language &&
    last.prompts.length === prompts.length &&
    prompts.every((prompt, index) => prompt === last.prompts[index])
  const entries = isSame
    ? last.entries
    : prompts.map((prompt, index) => ({ key: prompt.id, title: titleOf(prompt, index + 1) }))
  last = { timeline, prompts, language, entries }
  return entries
}

function titleOf({ parts }: AcpMessageSegment, number: number): string {
  for (const part of parts) {
    if (part.kind === "markdown" && part.text.trim()) return oneLine(typedPrompt(part.text), maxTitleLength)
  }
  return i18next.t("chat:questionDirectory.fallback", { number })
}
