import i18next from "i18next"
import { toast } from "sonner"
import { hostApi } from "../../core/host/host-api.ts"
import { isBinaryDocumentExtension } from "../file-types.ts"
import type { PreviewFile } from "../preview-file.ts"

/** A PDF or spreadsheet on disk has no changes to show. In their place the panel offers its folder. */
export function fileInFolder(file: PreviewFile | null): PreviewFile | undefined {
  const isOnDisk = file && !file.attachmentFileRef && !file.workspaceFileRef
  return isOnDisk && isBinaryDocumentExtension(file.ext) ? file : undefined
}

export async function openFolderOf({ filePath }: PreviewFile): Promise<void> {
  try {
    await hostApi.shell.showItemInFolder(filePath)
  } catch (error) {
    console.error(`The folder of ${filePath} could not be opened:`, error)
    toast.error(i18next.t("chat:filePreview.errors.openInFinderFailed"))
  }
}
