import { Trash2 } from "lucide-react"
import { useRef } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { noteTitle } from "../../../common/knowledge-notes.ts"
import { ConflictDialog } from "../../files/preview/conflict-dialog.tsx"
import { Button } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import { IconButton } from "../../ui/icon-button.tsx"
import { ignoreDoubleClick } from "../../ui/ignore-double-click.ts"
import { useUnsavedChanges } from "../../ui/use-unsaved-changes.tsx"
import { WorkingButton } from "../../ui/working-button.tsx"
import { deleteNote, startEditing, stopEditing } from "./change-notes.ts"
import { NoteEditor } from "./note-editor.tsx"
import { evenGutters, noteWidth } from "./note-layout.ts"
import { NoteMeta } from "./note-meta.tsx"
import { NoteText } from "./note-text.tsx"
import { isChanged, type OpenNote, useNotesStore } from "./notes-store.ts"
import { useShownNames } from "./shown-names.ts"
import { useRunAction } from "./use-run-action.ts"
import { useSaving } from "./use-saving.ts"

/** Shows a note or, while it has a draft, its editor. */
export function NoteView({ note, onDeleted }: { note: OpenNote; onDeleted: () => void }) {
  const { t } = useTranslation(["knowledge", "common"])
  const draft = useNotesStore(notes => notes.drafts[note.relPath])
  const { isSaving, save, ...conflict } = useSaving(note)
  const runAction = useRunAction()
  const editButton = useRef<HTMLButtonElement>(null)
  // Leaving the note doesn't discard its unsaved text, so the user needs another way to do that.
  const [leaveEditing, discardDialog] = useUnsavedChanges(draft !== undefined && isChanged(draft), () =>
    stopEditing(note),
  )

  const remove = async () => {
    if (!(await runAction("deleteFailed", () => deleteNote(note)))) return
    toast.success(t("toast.deleted"))
    onDeleted()
  }

  return (
    <article className="flex min-h-0 min-w-0 flex-col">
      <div className={cx(evenGutters, "shrink-0 overflow-y-hidden")}>
        {/* A title with a long word wraps below the buttons, which stay in place, and takes the whole width. */}
        <header className={cx(noteWidth, "flex flex-wrap-reverse items-end gap-x-4 pt-[14px] pb-4")}>
          <NoteTitle note={note} />
          <div className="ml-auto flex items-center gap-1">
            {draft && (
              <Button
                variant="ghost"
                onClick={() => {
                  // This button disappears, and a dialog returns the focus to where it was.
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
              onClick={ignoreDoubleClick(() => (draft ? save() : startEditing(note)))}
            >
              {draft ? t("common:actions.save") : t("common:actions.edit")}
            </WorkingButton>
            <IconButton
              icon={Trash2}
              label={t("common:actions.delete")}
              className="text-danger!"
              disabled={isSaving}
              onClick={ignoreDoubleClick(remove)}
            />
          </div>
          <NotePath note={note} hint={note.readOnly && t("unreadable")} />
        </header>
      </div>
      {draft ? <NoteEditor note={note} draft={draft} /> : <NoteText note={note} />}
      {discardDialog}
      <ConflictDialog {...conflict} />
    </article>
  )
}

function NoteTitle({ note }: { note: OpenNote }) {
  const title = noteTitle(note.content, note.relPath)
  return (
    <h2
      title={title}
      className="line-clamp-4 max-w-full grow basis-[min-content] wrap-break-word font-semibold text-[18px] leading-[30px]"
    >
      {title}
    </h2>
  )
}

function NotePath({ note, hint }: { note: OpenNote; hint: string | false }) {
  const path = useShownNames().pathOf(note.relPath)
  return (
    <div className="@container order-first w-full">
      <p className="flex text-[12px] text-faint @max-[400px]:flex-col">
        <span title={path} className="shrink-2 truncate">
          {path}
        </span>
        <NoteMeta
          ctime={note.ctime}
          before={<span className="whitespace-pre @max-[400px]:hidden"> · </span>}
        />
      </p>
      {hint && <p className="mt-1 text-[12px] text-warn">{hint}</p>}
    </div>
  )
}
