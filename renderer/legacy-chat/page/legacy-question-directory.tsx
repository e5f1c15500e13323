import { useMemo } from "react"
import { useTranslation } from "react-i18next"
import { QuestionDirectory } from "../../chat-view/page/question-directory.tsx"
import { questionEntries } from "../conversation/question-entries.ts"
import { useConversation } from "../conversation/use-conversation.ts"

/**
 * The user's prompts in the shown chat. A very long list is truncated, and ends with the number of missing prompts.
 */
export function LegacyQuestionDirectory({ onSelect }: { onSelect: (key: string) => void }) {
  const { t } = useTranslation("chat")
  const turns = useConversation(chat => chat.turns)
  const entries = useMemo(() => questionEntries({ turns }), [turns])
  const left = turns.length - entries.length
  return (
    <QuestionDirectory
      entries={entries}
      testIdOf={({ index }) => index}
      count={turns.length}
      hint={left > 0 ? t("questionDirectory.moreHint", { count: left }) : undefined}
      onSelect={onSelect}
    />
  )
}
