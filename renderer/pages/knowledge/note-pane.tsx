import { BookOpen } from "lucide-react"
import { useTranslation } from "react-i18next"
import { EmptyState } from "../../ui/empty-state.tsx"
import { NoteView } from "./note-view.tsx"
import { useNotesStore } from "./notes-store.ts"

export function NotePane({ onDeleted }: { onDeleted: () => void }) {
  const { t } = useTranslation("knowledge")
  const note = useNotesStore(notes => notes.note)
  const isLoading = useNotesStore(notes => notes.isOpening || !notes.entries)
  if (note) return <NoteView key={note.relPath} note={note} onDeleted={onDeleted} />
  return !isLoading && <EmptyState icon={BookOpen} title={t("empty")} />
}
