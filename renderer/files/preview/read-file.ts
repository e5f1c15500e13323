import type { FileFailure, TextFile } from "../../../common/host/files.ts"
import { hostApi } from "../../core/host/host-api.ts"
import type { PreviewFile } from "../preview-file.ts"
import { maxBinaryBytes } from "../size-limits.ts"

/** The content of a file, or why it couldn't be loaded. */
export type Loaded<Content> =
  { ok: true; content: Content; size?: number; readOnly: boolean; mimeType?: string } | FileFailure

export function readText({ filePath, attachmentFileRef, workspaceFileRef }: PreviewFile): Promise<TextFile> {
  if (attachmentFileRef) return hostApi.files.readAttachmentText(attachmentFileRef)
  if (workspaceFileRef) return hostApi.files.readWorkspaceText(workspaceFileRef)
  return hostApi.files.readText(filePath)
}

export async function readBytes(file: PreviewFile): Promise<Loaded<Uint8Array>> {
  // A file that is known to be too large isn't even requested.
  if (file.size !== undefined && file.size > maxBinaryBytes)
    return { ok: false, error: "tooLarge", size: file.size }
  const response = await requestBytes(file)
  return response.ok ? { ...response, content: response.data } : response
}

function requestBytes({ filePath, attachmentFileRef, workspaceFileRef }: PreviewFile) {
  if (attachmentFileRef)
    return hostApi.files.readAttachmentBinary({ ref: attachmentFileRef, maxBytes: maxBinaryBytes })
  if (workspaceFileRef)
    return hostApi.files.readWorkspaceBinary({ ...workspaceFileRef, maxBytes: maxBinaryBytes })
  return hostApi.files.readBinary(filePath, { maxBytes: maxBinaryBytes })
}

/** Returns no size if it is unknown, and a failure if the file is missing. */
async function sizeOf(file: PreviewFile): Promise<{ size?: number } | FileFailure> {
  const { filePath, size, attachmentFileRef, workspaceFileRef } = file
  if (attachmentFileRef) return { size }
  return workspaceFileRef ? hostApi.files.statWorkspaceFile(workspaceFileRef) : hostApi.files.stat(filePath)
}

/** Returns a `load` function for files that can only be opened in another program. It always fails. */
export const failingLoader =
  (error: "unsupported" | "noPreview") =>
  async (file: PreviewFile): Promise<FileFailure> => {
    const found = await sizeOf(file)
    if ("error" in found) return found
    return { ok: false, error, ...(found.size !== undefined && { size: found.size }) }
  }
