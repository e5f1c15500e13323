/*
 * Judges loosely typed gateway records: whether one reports a delivery to the chat or a failure,
 * whether it names media, and which text came with it.
 */
import { asRecord } from "../../timeline/typed-fields.ts"
import { trimmedText, trimmedTexts } from "./gateway-fields.ts"

type Fields = Record<string, unknown>

const is = (value: unknown, expected: string) => trimmedText(value)?.toLowerCase() === expected

/** Whether the gateway has delivered something to the chat itself, not to a messenger. */
export const isChatDelivery = (record: Fields): boolean =>
  is(record.sourceReplySink, "internal-ui") &&
  (record.status === undefined || is(record.status, "ok")) &&
  (record.deliveryStatus === undefined || is(record.deliveryStatus, "sent"))

/**
 * Not the opposite of isChatDelivery. An unfamiliar status is no failure, but an unfamiliar
 * deliveryStatus is: { status: "queued" } passes, { deliveryStatus: "queued" } counts as failed.
 */
export const isFailedDelivery = (record: Fields): boolean =>
  ["error", "failed", "rejected", "cancelled"].some(status => is(record.status, status)) ||
  (record.deliveryStatus !== undefined && !is(record.deliveryStatus, "sent"))

export function carriesMedia(record: Fields): boolean {
  const names = (one: Fields | undefined) =>
    Boolean(one && (trimmedText(one.mediaUrl) || trimmedTexts(one.mediaUrls).length > 0))
  const files = record._attachedFiles
  return names(record) || names(asRecord(record.sourceReply)) || (Array.isArray(files) && files.length > 0)
}

/** Returns the text that came with the delivery. */
export function deliveryCaption(records: readonly (Fields | undefined)[]): string | undefined {
  for (const record of records) {
    // Trimming only decides whether the text is blank, in which case the next record is tried. The
    // text is returned with its whitespace.
    const text = record && isChatDelivery(record) && asRecord(record.sourceReply)?.text
    if (trimmedText(text)) return text as string
  }
}
