import type { AcpTraceEntry, AcpTraceSnapshot } from "../../common/host/diagnostics.ts"
import { redactTraceDetail } from "./trace-redaction.ts"

const maxEntries = 500
const maxEventLength = 120

let entries: AcpTraceEntry[] = []
let seq = 0

export type AcpTraceInput = Omit<AcpTraceEntry, "seq" | "timestamp">

/** Records what happens in the chats, for troubleshooting. Only the latest entries are kept, and only in memory. */
export function appendAcpTrace(input: AcpTraceInput): AcpTraceEntry {
  const { source, event, direction, sessionKey, generation, details } = input
  const entry: AcpTraceEntry = {
    seq: ++seq,
    timestamp: new Date().toISOString(),
    source,
    event: event.slice(0, maxEventLength),
    ...(direction && { direction }),
    ...(sessionKey && { sessionKey }),
    ...(typeof generation === "number" && { generation }),
    ...(details !== undefined && { details: redactTraceDetail(details) }),
  }
  entries.push(entry)
  // Truncated only now and then, since a fast reply adds thousands of entries.
  if (entries.length >= 2 * maxEntries) entries = entries.slice(-maxEntries)
  return entry
}

export function snapshotAcpTrace(): AcpTraceSnapshot {
  const kept = entries.slice(-maxEntries).map(entry => ({ ...entry }))
  return { capturedAt: Date.now(), maxSize: maxEntries, size: kept.length, entries: kept }
}

export interface AttachmentOpenOutcome {
  ok: boolean
  /** "success", or the error code. */
  reason: string
  sourceKind: "local" | "remote" | "invalid"
  sessionKey: string
  generation: number
  identity: string
}

export function traceAttachmentOpen(outcome: AttachmentOpenOutcome): AcpTraceEntry {
  const { ok, reason, sourceKind, sessionKey, generation, identity } = outcome
  return appendAcpTrace({
    source: "main",
    event: ok ? "attachment/open:success" : "attachment/open:failure",
    direction: "open",
    sessionKey,
    generation,
    details: { reason, sourceKind, identity: identity.slice(0, 64) },
  })
}
