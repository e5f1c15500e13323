/*
 * Renders a button that asks for confirmation before it clears the settings. Confirming runs
 * `onClear`; if that resolves, the dialog closes and `onCleared` runs, while a rejection leaves
 * the dialog open and shows a toast.
 */
import { useState } from "react"
import { flushSync } from "react-dom"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { errorMessage } from "../../core/errors.ts"
import { ConfirmDialog } from "../../ui/confirm-dialog.tsx"
import { WorkingButton } from "../../ui/working-button.tsx"

interface ClearButtonProps {
  disabled: boolean
  /**
   * Has to reject on failure, because a promise that resolves counts as success and closes the
   * dialog.
   */
  onClear: () => Promise<void>
  /** Called after the dialog has closed, to move the focus: the button that opened the dialog is disabled by then. */
  onCleared: () => void
}

export function ClearButton({ disabled, onClear, onCleared }: ClearButtonProps) {
  const { t } = useTranslation(["dashboard", "common"])
  const [isAsking, setAsking] = useState(false)
  const [isClearing, setClearing] = useState(false)

  const clear = async () => {
    setClearing(true)
    try {
      await onClear()
      // An ordinary state update would be rendered only after `onCleared` had run, with the dialog
      // still open while the focus moves.
      flushSync(() => setAsking(false))
      onCleared()
    } catch (error) {
      toast.error(errorMessage(error))
    }
    // Also reached after a failure, as the catch block doesn't rethrow, so the user can confirm
    // again or cancel.
    setClearing(false)
  }

  return (
    <>
      <WorkingButton
        variant="outline"
        className="text-danger!"
        data-testid="image-generation-clear"
        disabled={disabled}
        work={isClearing && t("imageGeneration.clearing")}
        onClick={() => setAsking(true)}
      >
        {t("imageGeneration.clear")}
      </WorkingButton>
      <ConfirmDialog
        open={isAsking}
        variant="destructive"
        title={t("imageGeneration.clearConfirmTitle")}
        message={t("imageGeneration.clearConfirmMessage")}
        confirmLabel={t("imageGeneration.clearConfirmAction")}
        cancelLabel={t("common:actions.cancel")}
        onConfirm={clear}
        onCancel={() => setAsking(false)}
      />
    </>
  )
}
