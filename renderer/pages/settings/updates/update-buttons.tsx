import { Download, RefreshCw, X } from "lucide-react"
import { useTranslation } from "react-i18next"
import { useUpdatesStore } from "../../../core/stores/updates.ts"
import { Button } from "../../../ui/button.tsx"
import { WorkingButton } from "../../../ui/working-button.tsx"

function check() {
  const { clearError, checkForUpdates } = useUpdatesStore.getState()
  clearError()
  checkForUpdates()
}

/** Shows the buttons for the next step of an update. */
export function UpdateButtons() {
  const { t } = useTranslation("settings", { keyPrefix: "updates.action" })
  const { status, autoInstallCountdown, downloadUpdate, installUpdate, cancelAutoInstall } = useUpdatesStore()

  if (status === "downloaded") {
    return autoInstallCountdown === null ? (
      <Button size="sm" onClick={installUpdate}>
        {t("install")}
      </Button>
    ) : (
      <Button size="sm" variant="outline" onClick={cancelAutoInstall}>
        <X size={14} aria-hidden />
        {t("cancelAutoInstall")}
      </Button>
    )
  }
  // The same button during check and download, so that it keeps the focus.
  const work = (status === "checking" || status === "downloading") && t(status)
  return (
    <>
      <WorkingButton size="sm" variant="outline" work={work} onClick={check}>
        <RefreshCw size={14} aria-hidden />
        {t(status === "error" ? "retry" : "check")}
      </WorkingButton>
      {status === "available" && (
        <Button size="sm" onClick={downloadUpdate}>
          <Download size={14} aria-hidden />
          {t("download")}
        </Button>
      )}
    </>
  )
}
