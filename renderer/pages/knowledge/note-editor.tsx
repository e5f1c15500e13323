import { useTranslation } from "react-i18next"
import { cx } from "../../ui/cx.ts"
import { fieldFrame } from "../../ui/input.tsx"
import { hasRightToLeft } from "../../ui/text-direction.ts"
import { changeText } from "./change-notes.ts"
import { evenGutters, noteWidth } from "./note-layout.ts"
import { type Draft, isChanged, type OpenNote } from "./notes-store.ts"

export function NoteEditor({ note, draft }: { note: OpenNote; draft: Draft }) {
  const { t } = useTranslation("common")
  return (
    <div className={cx(evenGutters, "min-h-0 flex-1 overflow-y-hidden")}>
      <div className={cx(noteWidth, "h-full pt-px pb-[24px]")}>
        <textarea
          aria-label={t("actions.edit")}
          spellCheck={false}
          value={draft.text}
          onChange={event => changeText(note, event.target.value)}
          // An unchanged draft means that the user has just started to edit. An older draft leaves the focus where it
          // is.
          // biome-ignore lint/a11y/noAutofocus: who begins to edit wants to type.
          autoFocus={!isChanged(draft)}
          onFocus={({ target }) => {
            // A new note contains only a heading, and the text belongs below it.
            if (!isChanged(draft) && /^#.*\n+$/.test(draft.text)) target.selectionStart = draft.text.length
          }}
          className={cx(
            fieldFrame,
            "block size-full resize-none px-3 py-2.5 font-mono text-[13px] leading-[21px]",
            // Only if needed: for a very long line, the browser takes seconds to lay this out.
            hasRightToLeft(draft.text) && "[unicode-bidi:plaintext]",
          )}
        />
      </div>
    </div>
  )
}
