import i18next from "i18next"
import { toast } from "sonner"
import { hostApi } from "../core/host/host-api.ts"

/** Shows a file in the system's file manager. */
export async function revealPath(path: string): Promise<void> {
  try {
    await hostApi.shell.showItemInFolder(path)
  } catch (error) {
    console.error(`The folder of ${path} could not be opened:`, error)
    toast.error(i18next.t("chat:filePreview.errors.openInFinderFailed"))
  }
}
