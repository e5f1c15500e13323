import { useTranslation } from "react-i18next"
import type { Note } from "../../chat-state/types.ts"

/** A note above the first reply to which it applies. */
export function NoteLine({ note }: { note: Note }) {
  const { t } = useTranslation("chat")
  return (
    <p data-testid={`chat-note-${note}`} className="py-[3.5px] text-[12px] text-muted leading-[18px]">
      {t(note)}
    </p>
  )
}
