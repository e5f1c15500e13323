import { useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { saveNote, stopEditing } from "./change-notes.ts"
import type { OpenNote } from "./notes-store.ts"
import { loadTree, openNote } from "./open-notes.ts"
import { useWork } from "./use-work.ts"

export function useSaving(note: OpenNote) {
  const { t } = useTranslation("knowledge")
  const work = useWork()
  const [isSaving, setSaving] = useState(false)
  /** Somebody else has changed the note (a conflict), and the user has to decide which text stays. */
  const [isOvertaken, setOvertaken] = useState(false)

  const save = async (overwrite: boolean) => {
    setOvertaken(false)
    setSaving(true)
    let isSaved = false
    await work("saveFailed", async () => {
      isSaved = await saveNote(note, overwrite)
      if (isSaved) toast.success(t("toast.saved"))
      else setOvertaken(true)
    })
    setSaving(false)
    if (isSaved) await work("loadFailed", loadTree)
  }

  return {
    isSaving,
    isOvertaken,
    save: () => save(false),
    overwrite: () => save(true),
    loadNewText() {
      setOvertaken(false)
      stopEditing(note)
      return work("openFailed", () => openNote(note))
    },
    decideLater: () => setOvertaken(false),
  }
}
