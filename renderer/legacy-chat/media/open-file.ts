import type { AttachedFile } from "../../chat-state/types.ts"
import { hostApi } from "../../core/host/host-api.ts"

/** Hands the file to the program that the desktop has for it. */
export function openFile({ filePath, externalUrl }: Partial<AttachedFile>): void {
  const opened = filePath
    ? hostApi.shell.openPath(filePath)
    : externalUrl && hostApi.shell.openExternal(externalUrl)
  if (opened) opened.catch(error => console.warn("A file could not be opened:", error))
}
