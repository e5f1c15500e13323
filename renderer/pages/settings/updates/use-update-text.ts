import { useTranslation } from "react-i18next"
import { useUpdatesStore } from "../../../core/stores/updates.ts"

/** Returns the state of the update as text. */
export function useUpdateText(): string {
  const { t } = useTranslation("settings", { keyPrefix: "updates.status" })
  const { status, updateInfo, error, autoInstallCountdown } = useUpdatesStore()
  const version = updateInfo?.version
  switch (status) {
    case "downloaded":
      return autoInstallCountdown === null
        ? t("downloaded", { version })
        : t("autoInstalling", { seconds: autoInstallCountdown })
    case "available":
      return t("available", { version })
    case "checking":
    case "downloading":
      return t(status)
    case "error":
      return error || t("failed")
    case "not-available":
      return t("latest")
    case "idle":
      return t("check")
  }
}
