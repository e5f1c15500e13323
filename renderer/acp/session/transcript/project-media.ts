import { resolveToolFilePath } from "../../../files/writing-tools.ts"
import { createAttachmentPart, withResolution } from "../../timeline/attachments.ts"
import { partsOf } from "../../timeline/item-parts.ts"
import { upsertTranscriptMediaSegment } from "../../timeline/synthetic-segments.ts"
import { resolveAttachment } from "../attachments.ts"
import { getSession, setSession } from "../session-store.ts"
import { trace } from "../trace.ts"
import { sanitizeAttachmentName } from "./attachment-name.ts"
import { fnv1aHex } from "./fnv1a.ts"
import type { MediaCandidate } from "./media-turns.ts"
import type { TranscriptReading } from "./read-transcript.ts"

interface NamedFile {
  /** The id of the prompt's item. */
  turnId: string
  candidate: MediaCandidate
}

/**
 * Adds files that replies name to the ends of their turns. All of them are one change of the timeline: after each, the
 * page goes through the whole chat.
 */
export async function projectMedia(reading: TranscriptReading, files: readonly NamedFile[]): Promise<void> {
  const found = await Promise.all(files.map(file => resolveFile(reading, file)))
  if (!reading.isCurrent()) {
    for (const { evidenceId } of found)
      record(reading, evidenceId, "projection-stale", "attachment-resolution-stale")
    return
  }
  const timeline = upsertTranscriptMediaSegment(getSession().timeline, ...found)
  setSession({ timeline })
  for (const { evidenceId, result } of found) {
    if (result.ok) {
      const identityHash = fnv1aHex(result.identity)
      record(reading, evidenceId, "resolution-available", "available", { identityHash })
    } else record(reading, evidenceId, "resolution-unavailable", result.error)
    // The conversation itself may already show the same file.
    const attachmentCount = partsOf(timeline.itemsById.get(`compat:brantlix-media:${evidenceId}:0`)).length
    if (attachmentCount > 0)
      record(reading, evidenceId, "projection-appended", "projected", { attachmentCount })
    else record(reading, evidenceId, "projection-deduped", "identity-priority", { attachmentCount })
  }
}

async function resolveFile({ sessionKey, generation }: TranscriptReading, { turnId, candidate }: NamedFile) {
  const { evidenceId, uri, order, transcriptMessageId } = candidate
  const name = sanitizeAttachmentName(uri)
  // The files panel can't resolve a relative path: a web page would stay blank, and a report would lack its images.
  const path = URL.canParse(uri) ? uri : resolveToolFilePath(uri, getSession().cwd ?? "")
  const result = await resolveAttachment({ sessionKey, generation, uri: path, transcriptMessageId }, { name })
  const source = "brantlix-media" as const
  const part = createAttachmentPart({
    messageId: `compat:brantlix-media:${evidenceId}`,
    segmentIndex: 0,
    blockIndex: order,
    uri,
    name,
    transcriptMessageId,
    source,
    evidenceId,
  })
  return { turnId, evidenceId, source, attachments: [withResolution(part, result)], result }
}

function record(
  reading: TranscriptReading,
  evidenceId: string,
  event: string,
  reason: string,
  details = {},
): void {
  trace(`brantlix-media:${event}`, "projection", reading, {
    source: "brantlix-media",
    operationId: reading.id,
    reason,
    evidenceHash: fnv1aHex(evidenceId),
    ...details,
  })
}
