import { useRef, useState } from "react"
import { Button } from "./button.tsx"
import { Dialog } from "./dialog.tsx"

export interface ConfirmDialogProps {
  open: boolean
  title: string
  message: string
  confirmLabel?: string
  cancelLabel?: string
  variant?: "default" | "destructive"
  /** Set if the dialog isn't in the page's language. */
  lang?: string
  /** The dialog stays open until the caller closes it. While a returned promise is pending, its buttons do nothing. */
  onConfirm: () => unknown
  onCancel: () => void
  onError?: (error: unknown) => void
}

export function ConfirmDialog({
  open,
  title,
  message,
  confirmLabel = "OK",
  cancelLabel = "Cancel",
  variant = "default",
  lang,
  onConfirm,
  onCancel,
  onError,
}: ConfirmDialogProps) {
  const cancelButton = useRef<HTMLButtonElement>(null)
  const newestAction = useRef<unknown>(null)
  const [busy, setBusy] = useState(false)
  const [wasOpen, setWasOpen] = useState(open)

  if (open !== wasOpen) {
    setWasOpen(open)
    setBusy(false)
  }

  const confirm = () => {
    const action = onConfirm()
    if (!(action instanceof Promise)) return
    newestAction.current = action
    setBusy(true)
    action
      .catch(error => onError?.(error))
      .finally(() => {
        // The dialog may have been closed and opened again for another action, which is still running.
        if (newestAction.current === action) setBusy(false)
      })
  }

  return (
    <Dialog
      open={open}
      onClose={() => !busy && onCancel()}
      title={title}
      description={message}
      width="sm"
      lang={lang}
      closeButton={false}
      initialFocus={() => cancelButton.current?.focus()}
      footer={
        <>
          <Button
            ref={cancelButton}
            variant="outline"
            disabled={busy}
            onClick={onCancel}
            data-testid="confirm-dialog-cancel-button"
          >
            {cancelLabel}
          </Button>
          <Button
            variant={variant === "destructive" ? "danger" : "primary"}
            busy={busy}
            onClick={confirm}
            data-testid="confirm-dialog-confirm-button"
          >
            {confirmLabel}
          </Button>
        </>
      }
    />
  )
}
