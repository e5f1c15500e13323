import { useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { saveNote, stopEditing } from "./change-notes.ts"
import type { OpenNote } from "./notes-store.ts"
import { loadTree, openNote } from "./open-notes.ts"
import { useRunAction } from "./use-run-action.ts"

export function useSaving(note: OpenNote) {
  const { t } = useTranslation("knowledge")
  const runAction = useRunAction()
  const [isSaving, setSaving] = useState(false)
  /** Somebody else has changed the note (a conflict), and the user has to decide which text stays. */
  const [isOvertaken, setOvertaken] = useState(false)

  const save = async (overwrite: boolean) => {
    setOvertaken(false)
    setSaving(true)
    let isSaved = false
    await runAction("saveFailed", async () => {
      isSaved = await saveNote(note, overwrite)
      if (isSaved) toast.success(t("toast.saved"))
      else setOvertaken(true)
    })
    setSaving(false)
    if (isSaved) await runAction("loadFailed", loadTree)
  }

  return {
    isSaving,
    isOvertaken,
    save: () => save(false),
    overwrite: () => save(true),
    loadNewText() {
      setOvertaken(false)
      stopEditing(note)
      return runAction("openFailed", () => openNote(note))
    },
    decideLater: () => setOvertaken(false),
  }
}
