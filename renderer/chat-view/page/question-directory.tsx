import { useEffect, useRef } from "react"
import { useTranslation } from "react-i18next"

export interface PromptEntry {
  /** The key of the prompt's row in the transcript. */
  key: string
  title: string
}

interface QuestionDirectoryProps<Entry> {
  entries: readonly Entry[]
  /** Returns the last part of an entry's test id: by default, its key. */
  testIdOf?: (entry: Entry) => string | number
  onSelect: (key: string) => void
  /** The number of all prompts, which can exceed the entries. */
  count?: number
  /** A text below the last entry. */
  hint?: string
}

/** Lists the user's prompts. A click on one goes back to it. The page calls them questions, as the user would. */
export function QuestionDirectory<Entry extends PromptEntry>({
  entries,
  testIdOf = ({ key }) => key,
  onSelect,
  count,
  hint,
}: QuestionDirectoryProps<Entry>) {
  const { t } = useTranslation("chat")
  const list = useRef<HTMLOListElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: `entries.length` scrolls to each new prompt.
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
      <h2 className="flex shrink-0 justify-between px-4 pt-3 pb-1.5 text-[12px] text-faint">
        {t("questionDirectory.title")}
        {count !== undefined && <span>{count}</span>}
      </h2>
      <ol ref={list} className="min-h-0 flex-1 overflow-y-auto px-2 pb-2">
        {entries.map(entry => (
          <li key={entry.key} className="[contain-intrinsic-height:26.5px] [content-visibility:auto]">
            <button
              type="button"
              data-testid={`chat-question-directory-item-${testIdOf(entry)}`}
              title={entry.title}
              onClick={() => onSelect(entry.key)}
              className="block w-full truncate rounded-md px-2 py-1 text-start text-[13px] text-muted -outline-offset-2 hover:bg-hover hover:text-ink active:bg-press"
            >
              {entry.title}
            </button>
          </li>
        ))}
        {hint && <li className="px-2 py-1 text-[12px] text-faint">{hint}</li>}
      </ol>
    </aside>
  )
}
