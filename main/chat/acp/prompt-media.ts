import type { ChatMediaItem } from "../../../common/file-refs.ts"
import { type AcpPromptRequest, unknownAttachment } from "../../../common/host/chat.ts"
import { normalizeChatMedia } from "../media-items.ts"
import type { AcpState } from "./acp-state.ts"

/**
 * Returns a prompt's attachments with the paths that the application itself has stored. Throws if one of them wasn't
 * attached by the user, or if another chat was opened meanwhile.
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
      // Only a check: fails if the path isn't the stored one, or if the prompt's chat is no longer the shown one.
      const ref = { sessionKey, generation, uri: filePath, stagingId }
      const found = await attachmentAccess.resolveAttachment({ ref, name: fileName, mimeType })
      if (!found.ok) throw new Error(`Invalid ACP staged attachment: ${found.error}`)
      return { ...item, filePath: stagedPath }
    }),
  )
}
