/*
 * Turns the candidates of one piece of evidence into image parts for the timeline. findFiles
 * resolves them one after another and counts the failures; drawImages then has the host make
 * thumbnails of the local files and measures each. Both report their outcome through the search's
 * `record`, but only findFiles consults isWanted.
 */
import i18next from "i18next"
import type { ResolvedAttachment } from "../../../common/host/files.ts"
import { measureImage } from "../../chat-view/media/image-size.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { resolveAttachment } from "../session/attachments.ts"
import { sanitizeAttachmentName } from "../session/transcript/attachment-name.ts"
import { fnv1aHex } from "../session/transcript/fnv1a.ts"
import type { AcpImagePart } from "../timeline/types.ts"
import type { ImageCandidate } from "./evidence/candidates.ts"
import type { ImageGenerationEvidence } from "./evidence/evidence.ts"

interface Search {
  sessionKey: string
  generation: number
  /** Whether to continue. Checked after each response from the host. */
  isWanted(): boolean
  record(event: string, details: Record<string, unknown>): void
}

type FoundFile = Extract<ResolvedAttachment, { ok: true }> & { candidate: ImageCandidate }

/** Resolves the images' files. Returns undefined if they are no longer wanted. */
export async function findFiles(
  { candidates, evidenceId, transcriptMessageId }: ImageGenerationEvidence,
  { sessionKey, generation, isWanted, record }: Search,
): Promise<{ files: FoundFile[]; missing: number } | undefined> {
  // Keyed by identity, so candidates that lead to the same file give one entry, with the first
  // candidate. If two of three candidates share a file and the third fails, the result is one file
  // and one missing.
  const files = new Map<string, FoundFile>()
  let missing = 0
  for (const candidate of candidates) {
    const { key, gatewayUrl, filePath, mimeType } = candidate
    const ref = { sessionKey, generation, uri: gatewayUrl ?? filePath ?? key, transcriptMessageId }
    const found = await resolveAttachment(ref, { name: sanitizeAttachmentName(key), mimeType })
    // Only hashes are recorded here: the evidence id itself contains the images' paths or URLs.
    const evidenceHash = fnv1aHex(evidenceId)
    if (found.ok) {
      const identityHash = fnv1aHex(found.identity)
      record("resolution-available", { reason: "available", evidenceHash, identityHash })
      if (!files.has(found.identity)) files.set(found.identity, { ...found, candidate })
    } else {
      record("resolution-unavailable", { reason: found.error, evidenceHash })
      missing++
    }
    // The wait above may have outlasted the need for the images. Files found so far are then
    // dropped as well, and undefined tells this apart from finding nothing.
    if (!isWanted()) return undefined
  }
  return { files: [...files.values()], missing }
}

/** Returns thumbnails that refer to their files. Leaves out images that can't be drawn. */
export async function drawImages(files: readonly FoundFile[], { record }: Search): Promise<AcpImagePart[]> {
  // The identity is the key under which the host returns each preview. Files that aren't local are
  // left out, so they get no preview and are dropped below.
  const paths = files.flatMap(({ target, identity: key, mimeType }) =>
    target.kind === "local" ? { attachmentFileRef: target.ref, key, mimeType } : [],
  )
  if (paths.length === 0) return []
  // A failed request doesn't throw. It leaves every file without a preview, so the result is empty
  // and the record below has `error` set.
  const previews = await hostApi.media.thumbnails({ paths }).catch(() => undefined)
  const drawn = files.map(
    async ({ identity, mimeType, target, candidate }): Promise<AcpImagePart | undefined> => {
      const source = previews?.[identity]?.preview
      const size = source && (await measureImage(source))
      // Without a preview that can be measured, there is no part for this file.
      if (!size) return undefined
      return {
        kind: "image",
        source,
        fileRef: target.ref,
        size,
        mimeType: candidate.mimeType ?? mimeType,
        alt: i18next.t("chat:acp.image"),
        mediaIdentity: identity,
      }
    },
  )
  // Promise.all keeps the order of the files, however long each takes to measure. The count
  // recorded next is of the images that remain, not of the previews received.
  const images = (await Promise.all(drawn)).filter(image => image !== undefined)
  record("thumbnail-result", { previewCount: images.length, ...(!previews && { error: true }) })
  return images
}
