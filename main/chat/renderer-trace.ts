import { isPlainObject } from "../../common/plain-object.ts"
import { type AcpTraceInput, appendAcpTrace } from "./trace-ring.ts"

const allowedMediaDetails = [
  "source",
  "reason",
  "candidateCount",
  "matchedCount",
  "rejectedCount",
  "attachmentCount",
  "imageCount",
  "missingCount",
  "previewCount",
  "evidenceHash",
  "identityHash",
  "operationId",
  "latestGeneration",
  "error",
]

/** Adds an entry of the page to the main process's trace. */
export function recordRendererTrace(payload: unknown): { success: true } | { success: false; error: string } {
  const entry = normalizeRendererTrace(payload)
  if (!entry) return { success: false, error: "Invalid ACP trace payload" }
  appendAcpTrace(entry)
  return { success: true }
}

function normalizeRendererTrace(payload: unknown): AcpTraceInput | null {
  if (!isPlainObject(payload)) return null
  const event = textUpTo(payload.event, 120)
  if (!event) return null
  const sessionKey = textUpTo(payload.sessionKey, 200)
  const { generation, details } = payload
  return {
    source: "renderer",
    event,
    direction: textUpTo(payload.direction, 80) ?? "projection",
    ...(sessionKey && { sessionKey }),
    ...(Number.isFinite(generation) && { generation: generation as number }),
    ...(details !== undefined && {
      details: event.startsWith("brantlix-media:") ? pickMediaDetails(details) : details,
    }),
  }
}

function textUpTo(value: unknown, length: number): string | undefined {
  return (typeof value === "string" && value.trim().slice(0, length)) || undefined
}

/** Keeps file names and paths out of the trace. */
function pickMediaDetails(details: unknown): unknown {
  if (!isPlainObject(details)) return details
  return Object.fromEntries(Object.entries(details).filter(([name]) => allowedMediaDetails.includes(name)))
}
