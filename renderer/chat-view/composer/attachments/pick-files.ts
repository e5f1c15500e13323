import { hostApi } from "../../../core/host/host-api.ts"
import { setDraft } from "../draft.ts"
import { stagePaths } from "./stage.ts"

export async function pickFiles(): Promise<void> {
  try {
    const { canceled, filePaths } = await hostApi.dialog.open({ properties: ["openFile", "multiSelections"] })
    if (!canceled && filePaths?.length) await stagePaths(filePaths)
  } catch (error) {
    console.error("[pickFiles] Failed to open file dialog:", error)
  }
}

export function retryFailedAttachments(): Promise<void> {
  setDraft(({ attachments }) => ({ attachments: attachments.filter(({ status }) => status !== "error") }))
  return pickFiles()
}
