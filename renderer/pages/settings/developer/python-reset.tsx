import { useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { describeAppError } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { ConfirmDialog } from "../../../ui/confirm-dialog.tsx"
import { FixedWidthButton } from "../fixed-width-button.tsx"
import { Tool } from "./tool.tsx"

/** Removes the Python installation that skills use, in case it is broken. */
export function usePythonReset() {
  const { t } = useTranslation("settings", { keyPrefix: "developer" })
  const [isResetting, setResetting] = useState(false)
  const reset = async () => {
    setResetting(true)
    try {
      const { success, removed, path, error } = await hostApi.uv.resetPython()
      if (!success || (!removed && error)) toast.error(t("resetUvPythonFailed", { error: error || "?" }))
      else if (removed) toast.success(t("resetUvPythonRemoved", { path }))
      else toast.success(t("resetUvPythonNothing", { path: path || "-" }))
    } catch (error) {
      toast.error(t("resetUvPythonFailed", { error: describeAppError(error) }))
    }
    setResetting(false)
  }
  return { isResetting, reset }
}

export function PythonReset({ isResetting, reset }: ReturnType<typeof usePythonReset>) {
  const { t } = useTranslation(["settings", "common"])
  const [isAsking, setAsking] = useState(false)
  return (
    <>
      <Tool
        label={t("developer.resetUvPython")}
        description={t("developer.resetUvPythonDesc")}
        data-testid="settings-developer-reset-uv-python-section"
        buttons={
          <FixedWidthButton
            isWorking={isResetting}
            work={t("developer.resetUvPythonRunning")}
            data-testid="settings-developer-reset-uv-python-button"
            onClick={() => setAsking(true)}
          >
            {t("developer.resetUvPythonAction")}
          </FixedWidthButton>
        }
      />
      <ConfirmDialog
        open={isAsking}
        variant="destructive"
        title={t("developer.resetUvPython")}
        message={t("developer.resetUvPythonConfirm")}
        confirmLabel={t("developer.resetUvPythonAction")}
        cancelLabel={t("common:actions.cancel")}
        onCancel={() => setAsking(false)}
        onConfirm={() => {
          setAsking(false)
          void reset()
        }}
      />
    </>
  )
}
