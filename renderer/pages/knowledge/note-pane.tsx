import { useTranslation } from "react-i18next"
import { NoteView } from "./note-view.tsx"
import { useNotesStore } from "./notes-store.ts"

export function NotePane({ onDeleted }: { onDeleted: () => void }) {
  const { t } = useTranslation("knowledge")
  const note = useNotesStore(notes => notes.note)
  const isComing = useNotesStore(notes => notes.isOpening || !notes.entries)
  if (note) return <NoteView key={note.relPath} note={note} onDeleted={onDeleted} />
  return <p className="px-[24px] py-16 text-balance text-center text-muted">{!isComing && t("empty")}</p>
}
