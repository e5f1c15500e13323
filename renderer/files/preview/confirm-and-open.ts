import i18next from "i18next"
import { escapeHidden } from "../../../common/hidden-characters.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { type PreviewFile, pathOnDisk } from "../preview-file.ts"
import { sizeText } from "./size-text.ts"

const t = i18next.getFixedT(null, "chat")

/** Asks the user, then opens a file in the system's program for it. Returns whether it was opened. */
export async function confirmAndOpen(file: PreviewFile, size = file.size): Promise<boolean> {
  const { response } = await hostApi.dialog.message({
    type: "question",
    buttons: [t("filePreview.confirmOpen.cancel"), t("filePreview.actions.openDirectly")],
    defaultId: 1,
    cancelId: 0,
    noLink: true,
    title: t("filePreview.confirmOpen.title"),
    message: t("filePreview.confirmOpen.message", { fileName: escapeHidden(file.fileName) }),
    detail: [
      t("filePreview.confirmOpen.detail"),
      ...(size ? [t("filePreview.confirmOpen.size", { size: sizeText(size) })] : []),
      escapeHidden(file.filePath),
    ].join("\n"),
  })
  if (response !== 1) return false
  const error = await openWithoutAsking(file)
  if (error) throw new Error(error)
  return true
}

/** Opens a file without asking. Returns an error message, or "" on success. */
export async function openWithoutAsking(file: PreviewFile): Promise<string> {
  if (!file.attachmentFileRef) return hostApi.shell.openPath(pathOnDisk(file)!)
  const response = await hostApi.files.openAttachment(file.attachmentFileRef)
  return response.ok ? "" : response.error
}
