import { persistentRecords } from "../../core/files/persistent-records.ts"
import type { Incoming } from "./channel.ts"
import type { Recipient } from "./deliver.ts"

/** A message whose reply hasn't been sent yet. Stored, in case the gateway ends before that. */
export type PendingReply = { runId: string; sessionKey: string; recipient: Recipient; message: Incoming }

const records = persistentRecords<PendingReply>("unanswered")

export const keepPendingReply = (entry: PendingReply) => records.keep(entry.runId, entry)
export const dropPendingReply = records.drop
export const allPendingReplies = records.all
