import { useEffect, useRef } from "react"
import { useTranslation } from "react-i18next"
import type { QuestionEntry } from "./question-entries.ts"

interface QuestionDirectoryProps {
  entries: readonly QuestionEntry[]
  onSelect: (itemId: string) => void
}

/** The user's questions, to go back to. */
export function AcpQuestionDirectory({ entries, onSelect }: QuestionDirectoryProps) {
  const { t } = useTranslation("chat")
  const list = useRef<HTMLOListElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the newest question comes into view.
  useEffect(() => {
    const { current } = list
    if (current) current.scrollTop = current.scrollHeight
  }, [entries.length])
  return (
    <aside
      data-testid="chat-question-directory"
      aria-label={t("questionDirectory.title")}
      className="flex max-h-[40vh] min-h-0 flex-col border-line border-y @min-[700px]:col-start-2 @min-[700px]:row-span-2 @min-[700px]:row-start-1 @min-[700px]:max-h-none @min-[700px]:w-[240px] @min-[700px]:border-y-0 @min-[700px]:border-l"
    >
      <h2 className="shrink-0 px-4 pt-3 pb-1.5 text-[12px] text-faint">{t("questionDirectory.title")}</h2>
      <ol ref={list} className="min-h-0 flex-1 overflow-y-auto px-2 pb-2">
        {entries.map(({ itemId, title }) => (
          <li key={itemId} className="[contain-intrinsic-height:26.5px] [content-visibility:auto]">
            <button
              type="button"
              data-testid={`chat-question-directory-item-${itemId}`}
              title={title}
              onClick={() => onSelect(itemId)}
              className="block w-full truncate rounded-md px-2 py-1 text-start text-[13px] text-muted -outline-offset-2 hover:bg-hover hover:text-ink active:bg-press"
            >
              {title}
            </button>
          </li>
        ))}
      </ol>
    </aside>
  )
}
