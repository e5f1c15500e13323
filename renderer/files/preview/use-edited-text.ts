import { useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import type { PreviewFile } from "../preview-file.ts"
import { readText } from "./read-file.ts"
import type { LoadedFile } from "./use-loaded-file.ts"

export interface EditedText {
  canEdit: boolean
  text: string
  isDirty: boolean
  isSaving: boolean
  /** Set if saving finds that the file has changed since its loading, until the user decides which version to keep. */
  isOvertaken: boolean
  edit: (text: string) => void
  revert: () => void
  save: () => void
  overwrite: () => void
  loadNewText: () => void
  decideLater: () => void
}

/** Holds the user's changes to a loaded text, and saves them. */
export function useEditedText(
  file: PreviewFile,
  { loaded, show }: LoadedFile,
  readOnly: boolean,
): EditedText {
  const { t } = useTranslation("chat")
  const [typed, setTyped] = useState<string>()
  const [isSaving, setSaving] = useState(false)
  const [isOvertaken, setOvertaken] = useState(false)
  const original = loaded?.ok && typeof loaded.content === "string" ? loaded.content : ""
  const canEdit = !readOnly && loaded?.ok === true && !loaded.readOnly && typeof loaded.content === "string"
  const text = canEdit && typed !== undefined ? typed : original
  // The byte order mark is hidden from the editor: the user can't see it, and could type before it.
  const byteOrderMark = original.startsWith("\uFEFF") ? "\uFEFF" : ""

  async function write() {
    const response = await hostApi.files.writeText(file.filePath, text)
    if (!response.ok) throw new Error(response.error)
    show({ ok: true, content: text, readOnly: false })
    toast.success(t("filePreview.toast.saved"))
  }

  async function writeUnlessChanged() {
    const now = await readText(file)
    // If the file no longer exists, writing it fails with a message.
    const isSame = now.ok ? now.content === original : now.error === "notFound"
    if (isSame) await write()
    else setOvertaken(true)
  }

  const whileSaving = (work: () => Promise<void>) => {
    setSaving(true)
    setOvertaken(false)
    work()
      .catch(error => toast.error(saveFailure(errorMessage(error))))
      .finally(() => setSaving(false))
  }

  const saveFailure = (error: string) =>
    error === "outsideSandbox" || error === "readOnlyRoot"
      ? t(`filePreview.errors.${error}`)
      : t("filePreview.toast.saveFailed", { error })

  return {
    canEdit,
    text: text.slice(byteOrderMark.length),
    isDirty: text !== original,
    isSaving,
    isOvertaken,
    edit: words => setTyped(byteOrderMark + words),
    revert: () => setTyped(undefined),
    save: () => whileSaving(writeUnlessChanged),
    overwrite: () => whileSaving(write),
    loadNewText: () =>
      whileSaving(async () => {
        show(await readText(file))
        setTyped(undefined)
      }),
    decideLater: () => setOvertaken(false),
  }
}
