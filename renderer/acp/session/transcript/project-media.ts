import {
  applyAttachmentResolution,
  attachmentFingerprint,
  createAttachmentPart,
} from "../../timeline/attachments.ts"
import { partsOf } from "../../timeline/item-parts.ts"
import { upsertTranscriptMediaSegment } from "../../timeline/synthetic-segments.ts"
import { resolveAttachment } from "../attachments.ts"
import { getSession, setSession } from "../session-store.ts"
import { trace } from "../trace.ts"
import { sanitizeAttachmentName } from "./attachment-name.ts"
import { fnv1aHex } from "./fnv1a.ts"
import type { MediaCandidate } from "./media-turns.ts"
import type { TranscriptReading } from "./read-transcript.ts"

/** Adds a file that a reply names to the end of its turn. */
export async function projectMedia(
  reading: TranscriptReading,
  turnId: string,
  candidate: MediaCandidate,
): Promise<void> {
  const { sessionKey, generation } = reading
  const { evidenceId, uri, order, transcriptMessageId } = candidate
  const record = (event: string, reason: string, details = {}) =>
    trace(`brantlix-media:${event}`, "projection", reading, {
      source: "brantlix-media",
      operationId: reading.id,
      reason,
      evidenceHash: fnv1aHex(evidenceId),
      ...details,
    })
  const name = sanitizeAttachmentName(uri)
  const result = await resolveAttachment({ sessionKey, generation, uri, transcriptMessageId }, { name })
  if (!reading.isCurrent()) return record("projection-stale", "attachment-resolution-stale")
  if (result.ok) {
    record("resolution-available", "available", { identityHash: fnv1aHex(result.identity) })
  } else record("resolution-unavailable", result.error)

  const messageId = `compat:brantlix-media:${evidenceId}`
  const part = createAttachmentPart({
    messageId,
    segmentIndex: 0,
    blockIndex: order,
    uri,
    name,
    transcriptMessageId,
    source: "brantlix-media",
    evidenceId,
  })
  const media = { turnId, evidenceId, attachments: [part], source: "brantlix-media" } as const
  const timeline = applyAttachmentResolution(upsertTranscriptMediaSegment(getSession().timeline, media), {
    attachmentId: part.attachmentId,
    expectedFingerprint: attachmentFingerprint(part),
    result,
  })
  setSession({ timeline })
  // The conversation itself may already show the same file.
  const attachmentCount = partsOf(timeline.itemsById.get(`${messageId}:0`)).length
  if (attachmentCount > 0) record("projection-appended", "projected", { attachmentCount })
  else record("projection-deduped", "identity-priority", { attachmentCount })
}
