import type { FileDone, OpenHandlers } from "../../../../common/host/files.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { withoutUndefined } from "../../../core/host/methods.ts"
import type { OpenTarget } from "../../../files/open-modes.ts"

/** Returns a key that is equal for the same file. */
export function openWithTargetKey({ kind, ref }: OpenTarget): string {
  if (kind === "workspace") return JSON.stringify([kind, ref.workspaceRoot, ref.relativePath])
  const { sessionKey, generation, uri, stagingId = null, transcriptMessageId = null } = ref
  return JSON.stringify([kind, sessionKey, generation, uri, stagingId, transcriptMessageId])
}

export function listPrograms(target: OpenTarget): Promise<OpenHandlers> {
  const { files } = hostApi
  if (target.kind === "workspace") return files.listWorkspaceOpenHandlers(target.ref)
  const { sessionKey, generation, uri, stagingId, transcriptMessageId } = target.ref
  return files.listAttachmentOpenHandlers(
    withoutUndefined({ sessionKey, generation, uri, stagingId, transcriptMessageId }),
  )
}

export const openWithProgram = (target: OpenTarget, handlerId: string): Promise<FileDone> =>
  target.kind === "workspace"
    ? hostApi.files.openWorkspaceWith({ ref: target.ref, handlerId })
    : hostApi.files.openAttachmentWith({ ref: target.ref, handlerId })

export const revealTarget = (target: OpenTarget): Promise<FileDone> =>
  target.kind === "workspace"
    ? hostApi.files.revealWorkspaceFile(target.ref)
    : hostApi.files.revealAttachment(target.ref)
