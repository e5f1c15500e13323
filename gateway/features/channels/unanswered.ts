import { persistentRecords } from "../../core/files/persistent-records.ts"
import type { Incoming } from "./channel.ts"
import type { Recipient } from "./deliver.ts"

/** A message whose answer hasn't been sent yet. Stored, in case the program ends before that. */
export type Unanswered = { runId: string; sessionKey: string; recipient: Recipient; message: Incoming }

const records = persistentRecords<Unanswered>("unanswered")

export const keepUnanswered = (entry: Unanswered) => records.keep(entry.runId, entry)
export const dropUnanswered = records.drop
export const allUnanswered = records.all
