import type { ChatMediaItem } from "../../../common/file-refs.ts"
import { type AcpPromptRequest, unknownAttachment } from "../../../common/host/chat.ts"
import { normalizeChatMedia } from "../media-items.ts"
import type { AcpState } from "./state.ts"

/**
 * Returns a prompt's files with the paths that the application itself has stored. Throws if the user hasn't attached
 * one of them.
 */
export async function authorizePromptMedia(
  acp: AcpState,
  { sessionKey, media }: AcpPromptRequest,
  generation: number,
): Promise<ChatMediaItem[]> {
  const items = normalizeChatMedia(media)
  const { attachmentAccess, stagedAttachments } = acp
  if (items.length === 0) return items
  if (!attachmentAccess || !stagedAttachments) throw new Error("ACP staged attachment access is unavailable")
  return Promise.all(
    items.map(async item => {
      const { filePath, fileName, mimeType, stagingId } = item
      if (!stagingId) throw new Error("ACP media is missing a staging id")
      const folder = stagedAttachments.getFolder(stagingId)
      if (folder !== null && folder === filePath) return { ...item, mimeType: "application/x-directory" }

      const stagedPath = stagedAttachments.get(stagingId)
      if (!stagedPath) throw new Error(unknownAttachment)
      const ref = { sessionKey, generation, uri: filePath, stagingId }
      const found = await attachmentAccess.resolveAttachment({ ref, name: fileName, mimeType })
      if (!found.ok) throw new Error(`Invalid ACP staged attachment: ${found.error}`)
      return { ...item, filePath: stagedPath }
    }),
  )
}
