import { FileText, X } from "lucide-react"
import { type ClipboardEvent, useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { Button } from "../../../ui/button.tsx"
import { cx } from "../../../ui/cx.ts"
import { IconButton } from "../../../ui/icon-button.tsx"
import { Input, Textarea } from "../../../ui/input.tsx"
import { useDropZone } from "../../../ui/use-drop-zone.ts"
import { useNotesStore } from "../notes-store.ts"
import { openNote } from "../open-notes.ts"
import { useShownNames } from "../shown-names.ts"
import { useWork } from "../use-work.ts"
import { addFiles, changeCapture, clearCapture, removeFile, useCaptureStore } from "./capture-store.ts"
import { canCapture, saveCapture } from "./save-capture.ts"

/** Makes a note of text and files that lie at hand. */
export function CapturePanel({ onSaved }: { onSaved: () => void }) {
  const { t } = useTranslation(["knowledge", "common"])
  const capture = useCaptureStore()
  const entries = useNotesStore(notes => notes.entries)
  const names = useShownNames()
  const work = useWork()
  const [isSaving, setSaving] = useState(false)
  const { isOver, ...drop } = useDropZone(({ files }) => {
    // The fields are emptied when the note is saved.
    if (isSaving) return
    addFiles(
      [...files].map(file => ({ file, path: window.desktopBridge?.getPathForFile(file) || undefined })),
    )
  })

  const paste = (event: ClipboardEvent) => {
    const files = [...event.clipboardData.files]
    if (files.length === 0) return
    event.preventDefault()
    addFiles(files.map(file => ({ file })))
  }

  const save = async () => {
    if (isSaving) return
    if (!canCapture(capture)) return void toast.error(t("toast.captureRequired"))
    setSaving(true)
    let relPath = ""
    const isSaved = await work("captureFailed", async () => {
      relPath = await saveCapture(capture, names, entries)
    })
    setSaving(false)
    if (!isSaved) return
    toast.success(t("toast.captured"))
    clearCapture()
    onSaved()
    // A note may be too long to be shown. It is saved all the same.
    await work("openFailed", () => openNote({ relPath, ctime: Date.now() }))
  }

  return (
    <form
      data-testid="knowledge-capture-panel"
      noValidate
      onSubmit={event => {
        event.preventDefault()
        save()
      }}
      {...drop}
      className={cx("shrink-0 border-line border-b px-[24px] py-[14px]", isOver && "bg-accent-soft")}
    >
      <div className="flex gap-2">
        <Field name="title" label={t("capture.titlePlaceholder")} disabled={isSaving} autoFocus />
        <Field name="category" label={t("capture.categoryPlaceholder")} disabled={isSaving} />
        <Button type="submit" disabled={isSaving}>
          {isSaving ? t("common:status.saving") : t("capture.save")}
        </Button>
      </div>
      {capture.files.length > 0 && (
        <ul className="mt-2 flex max-h-[92px] flex-wrap gap-1.5 overflow-y-auto">
          {capture.files.map(({ id, file }) => (
            <li
              key={id}
              className="flex h-[28px] max-w-64 items-center gap-1.5 rounded-lg border border-line bg-surface pr-0.5 pl-2 text-[13px]"
            >
              <FileText size={14} aria-hidden className="shrink-0 text-muted" />
              <span className="truncate" title={file.name}>
                {file.name}
              </span>
              <IconButton
                small
                icon={X}
                label={t("removeFile")}
                disabled={isSaving}
                onClick={() => removeFile(id)}
              />
            </li>
          ))}
        </ul>
      )}
      <Textarea
        rows={4}
        value={capture.text}
        placeholder={t("capture.contentPlaceholder")}
        aria-label={t("capture.contentPlaceholder")}
        disabled={isSaving}
        onChange={event => changeCapture({ text: event.target.value })}
        onPaste={paste}
        className="mt-2 max-h-[40vh]"
      />
      <p className="mt-1.5 text-[12px] text-muted">{t("capture.fileHint")}</p>
    </form>
  )
}

interface FieldProps {
  name: "title" | "category"
  label: string
  disabled: boolean
  autoFocus?: boolean
}

function Field({ name, label, ...rest }: FieldProps) {
  const value = useCaptureStore(capture => capture[name])
  return (
    <Input
      {...rest}
      value={value}
      placeholder={label}
      aria-label={label}
      onChange={event => changeCapture({ [name]: event.target.value })}
    />
  )
}
