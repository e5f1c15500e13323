import { randomUUID } from "node:crypto"
import { setTimeout as wait } from "node:timers/promises"
import type { Model } from "../models/model.ts"
import type { ToolCall } from "../protocol/run-events.ts"
import type { ActiveRun } from "./active-run.ts"
import { publishWaitReason } from "./admissions.ts"
import { emit } from "./emit.ts"
import { releaseSlot } from "./run-queue.ts"

/** Milliseconds. A shorter pause is over before anybody has read its reason. */
const minShownPauseMs = 2000

/** Pauses a run before a retry. The chat shows the reason like a tool call, and another run can use the slot. */
export async function pauseBeforeRetry(run: ActiveRun, pauseMs: number, reason: string) {
  const { signal } = run.abortController
  if (pauseMs < minShownPauseMs) return await wait(pauseMs, undefined, { signal })
  const call = newStatusCall("wait", `wait: ${Math.round(pauseMs / 1000)} s, then ask again`)
  const reclaimSlot = releaseSlot(run.sessionKey)
  try {
    publishWaitReason(run, reason)
    emit(run, { type: "tool started", ...call })
    emit(run, { type: "tool output", ...call, output: reason })
    await wait(pauseMs, undefined, { signal })
  } finally {
    reclaimSlot()
    publishWaitReason(run)
    endStatusCall(run, call, reason, pauseMs)
  }
}

/** Shows, like a tool call, that a fallback model takes over, since another provider gets to read the chat. */
export function notifyFallback(run: ActiveRun, { provider, name = provider, id }: Model, reason: string) {
  const model = `${id} (${name})`
  const call = newStatusCall("ask", `ask instead: ${model}`, { model })
  emit(run, { type: "tool started", ...call })
  endStatusCall(run, call, reason, 0)
}

const newStatusCall = (name: string, title: string, input = {}): ToolCall => ({
  toolCallId: randomUUID(),
  name,
  title,
  kind: "other",
  input,
  locations: [],
})

function endStatusCall(run: ActiveRun, call: ToolCall, reason: string, durationMs: number) {
  const content = [{ type: "text" as const, text: reason }]
  emit(run, {
    type: "tool ended",
    ...call,
    content,
    isError: false,
    details: { status: "completed", durationMs },
  })
}
