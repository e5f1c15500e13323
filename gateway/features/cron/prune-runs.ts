import { messageText } from "../../sessions/summary.ts"
import { queuedPromptsIn, type TranscriptRecord } from "../../sessions/transcript.ts"
import { orderIdIn, orderIdOfSource } from "../images/transcript-texts.ts"

/** Each run begins with an empty summary, so that the model gets nothing from above it. */
const isRunStart = (record?: TranscriptRecord) => record?.type === "compaction" && !record.summary

export const countRuns = (records: readonly TranscriptRecord[]) => records.filter(isRunStart).length

/**
 * Splits the transcript of a task. All runs except the latest `keptCount` ones are old. What the user wrote between
 * them stays, with the replies.
 */
export function splitOldRuns(records: readonly TranscriptRecord[], keptCount: number) {
  const starts = records.flatMap((record, index) => (isRunStart(record) ? [index] : []))
  const firstKept = starts.at(-keptCount) ?? 0
  const waiting = new Set(queuedPromptsIn(records).map(({ id }) => id))
  /** Whether the user ordered an image, by the order's id: it can be finished during a later run. */
  const images = new Map<string, boolean>()
  let isFromUser = true

  const stays = (record: TranscriptRecord, index: number): boolean => {
    if (index >= firstKept) return true
    if (record.type === "waiting") return waiting.has(record.id)
    if (isRunStart(record)) isFromUser = false
    if (record.type !== "message" || !record.message) return isFromUser
    const { message, prompt } = record
    if ("provenance" in message && message.provenance)
      return images.get(orderIdOfSource(message.provenance.sourceSessionKey)) ?? isFromUser
    // The task's own prompt directly follows the start of its run.
    if (message.role === "user") isFromUser = Boolean(prompt) || !isRunStart(records[index - 1])
    const image = message.role === "toolResult" && orderIdIn(messageText(message))
    if (image) images.set(image, isFromUser)
    return isFromUser
  }
  const old: TranscriptRecord[] = []
  const staying: TranscriptRecord[] = []
  for (const [index, record] of records.entries()) (stays(record, index) ? staying : old).push(record)
  return { old, staying }
}
