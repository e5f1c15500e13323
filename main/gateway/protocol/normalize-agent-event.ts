import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { number, readFields, text } from "./field-rules.ts"
import { isObject } from "./frames.ts"
import { findEventKind } from "./runtime-event-kinds.ts"

/** One flat record from a raw agent event; nothing when it is of no known kind or lacks a required field. */
export function normalizeAgentEvent(event: unknown): RuntimeEvent | undefined {
  if (!isObject(event)) return undefined
  const hasData = isObject(event.data) && !Array.isArray(event.data)
  const data = hasData ? (event.data as typeof event) : event
  const kind = findEventKind(event.stream, data)
  const common = readFields(event, { runId: text }, { sessionKey: text, seq: number, ts: number })
  if (!kind || !common) return undefined
  const fields = readFields(data, kind.required ?? {}, kind.optional ?? {})
  if (!fields) return undefined

  const sources = [event.resumedFromRunId, event.sourceRunId]
  if (hasData) sources.push(data.resumedFromRunId, data.sourceRunId)
  const resumedFromRunId = sources.map(text).find(id => id !== undefined)
  const inner = kind.nested?.from(data)
  return {
    type: kind.type,
    ...common,
    ...(resumedFromRunId && { resumedFromRunId }),
    ...kind.fixed,
    ...fields,
    ...(kind.nested && isObject(inner) && readFields(inner, {}, kind.nested.optional)),
  } as RuntimeEvent
}
