import type { AttachedFile } from "../../chat-state/types.ts"
import { hostApi } from "../../core/host/host-api.ts"

/** Opens the file or URL with the desktop's default program for it. */
export function openFile({ filePath, externalUrl }: Partial<AttachedFile>): void {
  const opened = filePath
    ? hostApi.shell.openPath(filePath)
    : externalUrl && hostApi.shell.openExternal(externalUrl)
  if (opened) opened.catch(error => console.warn("A file could not be opened:", error))
}
