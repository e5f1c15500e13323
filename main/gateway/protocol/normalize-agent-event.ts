import { isPlainObject } from "../../../common/plain-object.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { number, readFields, text } from "./field-rules.ts"
import { findEventKind } from "./runtime-event-kinds.ts"

/**
 * Turns a raw agent event into one flat record. Returns undefined if its kind is unknown, or a required field is
 * missing.
 */
export function normalizeAgentEvent(event: unknown): RuntimeEvent | undefined {
  if (!isPlainObject(event)) return undefined
  const data = isPlainObject(event.data) ? event.data : event
  const kind = findEventKind(event.stream, data)
  const common = readFields(event, { runId: text }, { sessionKey: text, seq: number, ts: number })
  if (!kind || !common) return undefined
  const fields = readFields(data, kind.required ?? {}, kind.optional ?? {})
  if (!fields) return undefined

  const sources = [event.resumedFromRunId, event.sourceRunId]
  if (data !== event) sources.push(data.resumedFromRunId, data.sourceRunId)
  const resumedFromRunId = sources.map(text).find(id => id !== undefined)
  const inner = kind.nested?.from(data)
  return {
    type: kind.type,
    ...common,
    ...(resumedFromRunId && { resumedFromRunId }),
    ...kind.fixed,
    ...fields,
    ...(kind.nested && isPlainObject(inner) && readFields(inner, {}, kind.nested.optional)),
  } as RuntimeEvent
}
