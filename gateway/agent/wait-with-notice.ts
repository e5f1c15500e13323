import { randomUUID } from "node:crypto"
import { setTimeout as wait } from "node:timers/promises"
import type { Model } from "../models/model.ts"
import type { ToolCall } from "../protocol/run-events.ts"
import type { ActiveRun } from "./active-run.ts"
import { tellWait } from "./admissions.ts"
import { emit } from "./emit.ts"
import { leavePlace } from "./queue.ts"

/** Milliseconds. A shorter pause is over before anybody has read its reason. */
const worthTelling = 2000

/** Pauses a run before a retry. The chat shows the reason like a tool call, and another run can use the slot. */
export async function waitWithNotice(run: ActiveRun, pause: number, reason: string) {
  const { signal } = run.stop
  if (pause < worthTelling) return await wait(pause, undefined, { signal })
  const call = asTool("wait", `wait: ${Math.round(pause / 1000)} s, then ask again`)
  const takePlace = leavePlace(run.sessionKey)
  try {
    tellWait(run, reason)
    emit(run, { type: "tool started", ...call })
    emit(run, { type: "tool output", ...call, output: reason })
    await wait(pause, undefined, { signal })
  } finally {
    takePlace()
    tellWait(run)
    end(run, call, reason, pause)
  }
}

/** Shows in the same way that a fallback model takes over, since another provider gets to read the chat. */
export function tellStandIn(run: ActiveRun, { provider, name = provider, id }: Model, reason: string) {
  const model = `${id} (${name})`
  const call = asTool("ask", `ask instead: ${model}`, { model })
  emit(run, { type: "tool started", ...call })
  end(run, call, reason, 0)
}

const asTool = (name: string, title: string, input = {}): ToolCall => ({
  toolCallId: randomUUID(),
  name,
  title,
  kind: "other",
  input,
  locations: [],
})

function end(run: ActiveRun, call: ToolCall, reason: string, durationMs: number) {
  const content = [{ type: "text" as const, text: reason }]
  emit(run, {
    type: "tool ended",
    ...call,
    content,
    isError: false,
    details: { status: "completed", durationMs },
  })
}
