import { Trash2 } from "lucide-react"
import { useRef } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { noteTitle } from "../../../common/knowledge-notes.ts"
import { OvertakenDialog } from "../../files/preview/overtaken-dialog.tsx"
import { Button } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import { firstClick } from "../../ui/first-click.ts"
import { IconButton } from "../../ui/icon-button.tsx"
import { useDiscardQuestion } from "../../ui/use-discard-question.tsx"
import { WorkingButton } from "../../ui/working-button.tsx"
import { deleteNote, startEditing, stopEditing } from "./change-notes.ts"
import { NoteEditor } from "./note-editor.tsx"
import { column, noteWidth } from "./note-layout.ts"
import { useNoteMeta } from "./note-meta.ts"
import { NoteText } from "./note-text.tsx"
import { isChanged, type OpenNote, useNotesStore } from "./notes-store.ts"
import { useShownNames } from "./shown-names.ts"
import { useSaving } from "./use-saving.ts"
import { useWork } from "./use-work.ts"

/** A note to read or, while it has a draft, to edit. */
export function NoteView({ note, onDeleted }: { note: OpenNote; onDeleted: () => void }) {
  const { t } = useTranslation(["knowledge", "common"])
  const draft = useNotesStore(notes => notes.drafts[note.relPath])
  const { isSaving, save, ...overtaken } = useSaving(note)
  const work = useWork()
  const editButton = useRef<HTMLButtonElement>(null)
  // Unsaved text stays with its note, so there must be a way to be rid of it.
  const [leaveEditing, discardQuestion] = useDiscardQuestion(draft !== undefined && isChanged(draft), () =>
    stopEditing(note),
  )

  const remove = async () => {
    if (!(await work("deleteFailed", () => deleteNote(note)))) return
    toast.success(t("toast.deleted"))
    onDeleted()
  }

  return (
    <article className="flex min-h-0 min-w-0 flex-col">
      <div className={cx(column, "shrink-0 overflow-y-hidden")}>
        <header className={cx(noteWidth, "flex items-start justify-between gap-4 pt-[14px] pb-4")}>
          <NoteHeading note={note} hint={note.readOnly && t("unreadable")} />
          <div className="flex shrink-0 items-center gap-1">
            {draft && (
              <Button
                variant="ghost"
                onClick={() => {
                  // This button goes, and the focus should have a place to come back to.
                  editButton.current?.focus()
                  leaveEditing()
                }}
              >
                {t("common:actions.cancel")}
              </Button>
            )}
            <WorkingButton
              ref={editButton}
              variant={draft ? "primary" : "outline"}
              disabled={note.readOnly && !draft}
              work={isSaving && t("common:status.saving")}
              onClick={firstClick(() => (draft ? save() : startEditing(note)))}
            >
              {draft ? t("common:actions.save") : t("common:actions.edit")}
            </WorkingButton>
            <IconButton
              icon={Trash2}
              label={t("common:actions.delete")}
              className="text-danger!"
              disabled={isSaving}
              onClick={firstClick(remove)}
            />
          </div>
        </header>
      </div>
      {draft ? <NoteEditor note={note} draft={draft} /> : <NoteText note={note} />}
      {discardQuestion}
      <OvertakenDialog {...overtaken} />
    </article>
  )
}

function NoteHeading({ note, hint }: { note: OpenNote; hint: string | false }) {
  const path = useShownNames().pathOf(note.relPath)
  const title = noteTitle(note.content, note.relPath)
  const meta = useNoteMeta(note.ctime)
  return (
    <div className="min-w-0">
      <h2 title={title} className="line-clamp-4 wrap-anywhere font-semibold text-[18px] leading-[30px]">
        {title}
      </h2>
      <p className="flex text-[12px] text-faint">
        <span title={path} className="shrink-2 truncate">
          {path}
        </span>
        {meta && (
          <span title={meta} className="truncate whitespace-pre">
            {` · ${meta}`}
          </span>
        )}
      </p>
      {hint && <p className="mt-1 text-[12px] text-warn">{hint}</p>}
    </div>
  )
}
