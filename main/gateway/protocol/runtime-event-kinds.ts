import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import * as rule from "./field-rules.ts"

const { text, number, flag, asIs, textList } = rule

export interface EventKind {
  type: RuntimeEvent["type"]
  required?: Parameters<typeof rule.readFields>[1]
  optional?: Parameters<typeof rule.readFields>[2]
  fixed?: JsonObject
  /** Further optional fields, read from an object inside the data. */
  nested?: { from(data: JsonObject): unknown; optional: Parameters<typeof rule.readFields>[2] }
}

const recovery = { recoveryReason: text, canContinue: flag, partialOutput: text }
const liveness = { livenessState: text, replayInvalid: flag }
const tool = { toolCallId: text, name: text }

const ended = (status: string, optional: EventKind["optional"]): EventKind => ({
  type: "run.ended",
  fixed: { status },
  optional: { endedAt: number, stopReason: text, origin: text, ...optional, ...recovery },
})
const completed = ended("completed", liveness)
const failed = ended("error", { error: text, ...liveness })
const aborted = ended("aborted", { error: text })

const toolCompleted: EventKind = {
  type: "tool.completed",
  required: tool,
  optional: { result: asIs, meta: asIs, isError: flag },
}

const taskRuntime: Record<string, EventKind> = {
  "run.continuation_requested": {
    type: "run.continuation_requested",
    required: { reason: text, round: number },
  },
  "run.verification_started": { type: "run.verification_started", required: { rules: textList } },
  "run.verification_completed": {
    type: "run.verification_completed",
    required: { passed: flag, failures: textList },
  },
  "run.blocked": {
    type: "run.blocked",
    required: { eventId: text, reason: text },
    optional: { requiredInput: text },
  },
  "run.cancelled": { type: "run.cancelled", required: { eventId: text, reason: text } },
  "run.completed": { type: "run.completed", required: { eventId: text, evidence: rule.evidenceList } },
}

const lifecycle: Record<string, EventKind> = {
  start: { type: "run.started", optional: { startedAt: number } },
  completed,
  done: completed,
  finished: completed,
  error: failed,
  failed,
  aborted,
  cancelled: aborted,
}

const toolPhases: Record<string, EventKind> = {
  start: { type: "tool.started", required: tool, optional: { args: asIs } },
  update: {
    type: "tool.updated",
    required: tool,
    optional: { partialResult: asIs },
    nested: {
      from: data => (isPlainObject(data.partialResult) ? data.partialResult.details : undefined),
      optional: {
        processSessionId: text,
        outputCursor: number,
        outputFingerprint: text,
        effectiveProgress: flag,
        lastEffectiveProgressAt: number,
        running: flag,
      },
    },
  },
  result: toolCompleted,
  end: toolCompleted,
}

const streams: Record<string, EventKind> = {
  assistant: {
    type: "assistant.delta",
    optional: { text, delta: text, phase: text, replace: flag, mediaUrls: rule.textsAmong },
  },
  thinking: { type: "thinking.delta", optional: { text, delta: text } },
  command_output: {
    type: "command.output",
    optional: {
      itemId: text,
      toolCallId: text,
      name: text,
      title: text,
      output: text,
      status: text,
      phase: text,
      exitCode: number,
      durationMs: number,
      cwd: text,
    },
  },
  patch: {
    type: "patch.completed",
    optional: {
      itemId: text,
      toolCallId: text,
      name: text,
      title: text,
      summary: text,
      added: number,
      modified: number,
      deleted: number,
    },
  },
  approval: {
    type: "approval.updated",
    optional: {
      itemId: text,
      toolCallId: text,
      title: text,
      kind: text,
      phase: text,
      status: text,
      message: text,
    },
  },
}

const pick = (table: Record<string, EventKind>, key: unknown) =>
  typeof key === "string" && Object.hasOwn(table, key) ? table[key] : undefined

export function findEventKind(stream: unknown, data: JsonObject): EventKind | undefined {
  if (stream === "task_runtime") return pick(taskRuntime, data.type)
  if (stream === "lifecycle") return pick(lifecycle, data.phase)
  if (stream === "tool") return pick(toolPhases, data.phase)
  return pick(streams, stream)
}
