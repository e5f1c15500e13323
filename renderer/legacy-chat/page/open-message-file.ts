/*
 * Routes a click on an attachment by its MIME type: a folder goes to the host's shell, anything
 * else to `showFile`.
 */
import i18next from "i18next"
import { toast } from "sonner"
import type { AttachedFile } from "../../chat-state/types.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { folderMimeType } from "../../files/file-types.ts"
import { showFile } from "../../files/show-file.ts"

/** Shows a message's file beside the chat. Opens a folder in the file manager. */
export function openMessageFile({ filePath, fileName, fileSize, mimeType }: AttachedFile): void {
  if (!filePath) return
  if (mimeType === folderMimeType) void openFolder(filePath)
  else showFile(filePath, fileName, fileSize)
}

async function openFolder(path: string): Promise<void> {
  // A rejection becomes a translated text, so both kinds of failure end in the same toast, and the
  // caller can drop the promise.
  const problem = await hostApi.shell
    .openPath(path)
    .catch(() => i18next.t("chat:filePreview.errors.openInFinderFailed"))
  if (problem) toast.error(problem)
}
