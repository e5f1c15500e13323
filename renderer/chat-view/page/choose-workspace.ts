import i18next from "i18next"
import { toast } from "sonner"
import { hostApi } from "../../core/host/host-api.ts"
import { useSettingsStore } from "../../core/stores/settings.ts"

/** Lets the user pick the folder of new chats. */
export async function chooseWorkspace(): Promise<void> {
  try {
    const { canceled, filePaths } = await hostApi.dialog.open({
      title: i18next.t("chat:composer.workspacePickerTitle"),
      buttonLabel: i18next.t("chat:composer.workspacePickerButton"),
      properties: ["openDirectory", "createDirectory"],
    })
    const path = canceled ? "" : filePaths[0]?.trim()
    if (path) useSettingsStore.getState().setChatWorkspacePath(path)
  } catch (error) {
    console.warn("The folder picker failed:", error)
    toast.error(i18next.t("chat:composer.workspacePickerFailed"))
  }
}
