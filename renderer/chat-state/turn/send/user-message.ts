import type { StagedAttachment } from "../../../../common/file-refs.ts"
import { cacheImage, saveImageCache } from "../../files/image-cache.ts"
import { sendTurnKey } from "../../history/turns.ts"
import type { ChatMessage } from "../../types.ts"

export type SentMessage = ChatMessage & { id: string }

/**
 * Numbers the sent messages. It starts with the time, so that messages from before a reload, which may still be shown,
 * have lower numbers.
 */
let lastNumber = Date.now()

/** Creates a message. Its id is also that of its run, and its idempotency key. */
export function userMessage(
  sessionKey: string,
  text: string,
  attachments: readonly StagedAttachment[],
): SentMessage {
  const id = crypto.randomUUID()
  const turnKey = sendTurnKey(sessionKey, ++lastNumber)
  return {
    role: "user",
    content: text || "(file attached)",
    timestamp: Date.now() / 1000,
    id,
    _turnKey: turnKey,
    _renderKey: `${turnKey}:message:${id}:0`,
    _runId: id,
    ...(attachments.length > 0 && {
      _attachedFiles: attachments.map(({ stagedPath, ...file }) => ({
        ...shownFile(file),
        filePath: stagedPath,
      })),
    }),
  }
}

const shownFile = ({ fileName, mimeType, fileSize, preview }: Omit<StagedAttachment, "stagedPath">) => ({
  fileName,
  mimeType,
  fileSize,
  preview,
})

/** Caches the files, so that their images appear immediately when the history names them. */
export function cacheFiles(attachments: readonly StagedAttachment[]): void {
  for (const file of attachments) cacheImage(file.stagedPath, shownFile(file))
  if (attachments.length) saveImageCache()
}
