import i18next from "i18next"
import { toast } from "sonner"
import { fileUrlToPath } from "../../core/file-urls.ts"
import { hostApi } from "../../core/host/host-api.ts"

/** Opens the HTML file with this "file:" URL in the system's program for such files. */
export async function openHtmlExternally(url: string): Promise<void> {
  const path = fileUrlToPath(url)!
  try {
    const failure = await hostApi.shell.openPath(path)
    if (failure) throw new Error(failure)
  } catch (error) {
    console.error(`${path} could not be opened:`, error)
    toast.error(i18next.t("chat:filePreview.errors.openHtmlExternallyFailed"))
  }
}
