/*
 * Shows the form for capturing a note and saves it. The texts and files live in the capture store,
 * not in the component; Escape closes the panel without clearing them, whereas a successful save
 * does clear them. Files arrive by drop or paste and go through `addFiles`. A save checks for
 * faults, writes the note with `saveCapture`, clears the store, leaves the panel and finally opens
 * the new note. The fields are disabled during the write.
 */
import { FileText, X } from "lucide-react"
import { type ClipboardEvent, type KeyboardEvent, useId, useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { Button } from "../../../ui/button.tsx"
import { cx } from "../../../ui/cx.ts"
import { IconButton } from "../../../ui/icon-button.tsx"
import { Input, Textarea } from "../../../ui/input.tsx"
import { pastedFiles } from "../../../ui/pasted-files.ts"
import { useDropZone } from "../../../ui/use-drop-zone.ts"
import { type FieldError, useFormErrors } from "../../../ui/use-form-errors.ts"
import { useNotesStore } from "../notes-store.ts"
import { openNote } from "../open-notes.ts"
import { useShownNames } from "../shown-names.ts"
import { useRunAction } from "../use-run-action.ts"
import { addFiles, changeCapture, clearCapture, removeFile, useCaptureStore } from "./capture-store.ts"
import { saveCapture } from "./save-capture.ts"

/** The form for a new note from text and files. */
export function CapturePanel({ onLeave }: { onLeave: () => void }) {
  const { t } = useTranslation(["knowledge", "common"])
  const capture = useCaptureStore()
  const entries = useNotesStore(notes => notes.entries)
  const names = useShownNames()
  const runAction = useRunAction()
  const [isSaving, setSaving] = useState(false)
  const { isOver, ...drop } = useDropZone(({ files }) => {
    // Saving clears the form, and a file that was added meanwhile would be lost.
    if (isSaving) return
    // Dropped files carry their path on disk if the desktop bridge knows it; a missing bridge or
    // an empty path gives undefined. Pasted files are added without one.
    addFiles(
      [...files].map(file => ({ file, path: window.desktopBridge?.getPathForFile(file) || undefined })),
    )
  })

  // Text alone or files alone are enough for a note, but text of nothing but spaces and line
  // breaks doesn't count.
  const isEmpty = !capture.text.trim() && capture.files.length === 0
  // An entry is either the message or false for no fault. The title is required even if there are
  // files; the category isn't checked, so it may stay empty.
  const faults = useFormErrors({
    title: !capture.title.trim() && t("toast.captureRequired"),
    text: isEmpty && t("toast.captureRequired"),
  })
  const [titleFault, textFault] = [faults.of("title"), faults.of("text")]
  // A single paragraph below the form shows this fault, or else the hint about files. The title
  // and the text both refer to it through `noteId`, so the message is tied to either field.
  const fault = titleFault.error || textFault.error
  const noteId = useId()

  const closeByKey = (event: KeyboardEvent) => {
    // Escape can also be meant for an input method (IME) or a tooltip.
    if (event.key !== "Escape" || event.nativeEvent.isComposing || event.defaultPrevented) return
    changeCapture({ isOpen: false })
    onLeave()
  }

  const paste = (event: ClipboardEvent) => {
    const files = pastedFiles(event.clipboardData)
    // Returning before `preventDefault` lets the browser insert plain text as usual. If there are
    // files, its default is stopped, so text from the same clipboard isn't inserted as well.
    if (files.length === 0) return
    event.preventDefault()
    addFiles(files.map(file => ({ file })))
  }

  const save = async () => {
    // Keeps a second submit from starting another write while the first is under way.
    if (isSaving) return
    const problem = faults.find()
    if (problem) return void toast.error(problem)
    setSaving(true)
    // Assigned inside the action, because the result of `runAction` is used only to tell whether
    // it succeeded, and the path is needed again to open the note.
    let relPath = ""
    const isSaved = await runAction("captureFailed", async () => {
      relPath = await saveCapture(capture, names, entries)
    })
    setSaving(false)
    // After a failure the store isn't cleared and the panel stays, so the user can try again
    // without entering everything anew.
    if (!isSaved) return
    toast.success(t("toast.captured"))
    clearCapture()
    onLeave()
    // The note is saved by now, but it can be too long to be shown.
    await runAction("openFailed", () => openNote({ relPath, ctime: Date.now() }))
  }

  return (
    <form
      data-testid="knowledge-capture-panel"
      noValidate
      onSubmit={event => {
        // Without this the browser would submit the form itself and load the page again.
        event.preventDefault()
        save()
      }}
      {...drop}
      onKeyDown={closeByKey}
      className={cx("shrink-0 border-line border-b px-[24px] py-[14px]", isOver && "bg-accent-soft")}
    >
      <div className="flex gap-2">
        <Field
          name="title"
          label={t("capture.titlePlaceholder")}
          fault={titleFault}
          aria-describedby={noteId}
          disabled={isSaving}
          autoFocus
        />
        <Field name="category" label={t("capture.categoryPlaceholder")} disabled={isSaving} />
      </div>
      {capture.files.length > 0 && (
        <ul className="mt-2 flex max-h-[92px] flex-wrap gap-1.5 overflow-y-auto">
          {capture.files.map(({ id, name }) => (
            <li
              key={id}
              className="flex h-[28px] max-w-64 items-center gap-1.5 rounded-lg border border-line bg-surface pr-0.5 pl-2 text-[13px]"
            >
              <FileText size={14} aria-hidden className="shrink-0 text-muted" />
              <span className="truncate" title={name}>
                {name}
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
        id={textFault.id}
        invalid={Boolean(textFault.error)}
        aria-describedby={noteId}
        rows={4}
        value={capture.text}
        placeholder={t("capture.contentPlaceholder")}
        aria-label={t("capture.contentPlaceholder")}
        disabled={isSaving}
        onChange={event => changeCapture({ text: event.target.value })}
        onPaste={paste}
        className="mt-2 max-h-[40vh]"
      />
      <div className="mt-2 flex items-start justify-between gap-3">
        <p
          id={noteId}
          role={fault ? "alert" : undefined}
          className={cx("text-pretty text-[12px]", fault ? "text-danger" : "text-muted")}
        >
          {fault || t("capture.fileHint")}
        </p>
        <Button type="submit" disabled={isSaving} className="shrink-0">
          {isSaving ? t("common:status.saving") : t("capture.save")}
        </Button>
      </div>
    </form>
  )
}

interface FieldProps {
  /**
   * Doubles as the name of the field in the capture store, for both reading and changing it.
   */
  name: "title" | "category"
  label: string
  /**
   * Left out for the category, whose input then has no id from here and isn't marked as invalid.
   */
  fault?: FieldError
  "aria-describedby"?: string
  disabled: boolean
  autoFocus?: boolean
}

/**
 * `rest` passes the description, `disabled` and `autoFocus` on to the input. It is spread first,
 * so the props set after it take precedence.
 */
function Field({ name, label, fault, ...rest }: FieldProps) {
  // The value comes straight from the store, so the parent passes just the name. Typing "a" into
  // an empty title calls `changeCapture({ title: "a" })`, and the new value returns through this
  // selector.
  const value = useCaptureStore(capture => capture[name])
  return (
    <Input
      {...rest}
      id={fault?.id}
      invalid={Boolean(fault?.error)}
      value={value}
      placeholder={label}
      aria-label={label}
      onChange={event => changeCapture({ [name]: event.target.value })}
    />
  )
}
