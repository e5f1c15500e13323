import type { RunActivityEntry, RunActivitySnapshot } from "../../../common/gateway-health.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { EndedRuns } from "./ended-runs.ts"
import { isRunEnd, runPhaseOf } from "./run-phase.ts"

const maxEntries = 20

/** Tracks which runs are active, and what each is doing. */
export class RunActivityTracker {
  /** By run id, the most recently updated last. */
  readonly #entries = new Map<string, RunActivityEntry>()
  readonly #ended = new EndedRuns()

  record(event: RuntimeEvent, now: number) {
    const { runId } = event
    const old = this.#entries.get(runId)
    if (isRunEnd(event)) {
      this.#entries.delete(runId)
      this.#ended.add(runId)
      return
    }
    if (this.#ended.has(runId)) return
    this.#entries.delete(runId)
    this.#entries.set(runId, entryAfter(event, old, now))
    if (this.#entries.size > maxEntries) this.#entries.delete(this.#entries.keys().next().value!)
  }

  clear() {
    this.#entries.clear()
    this.#ended.clear()
  }

  snapshot(now: number): RunActivitySnapshot {
    const activeRuns = [...this.#entries.values()]
      .reverse()
      .map(entry => ({ ...entry, durationMs: Math.max(0, now - entry.startedAt) }))
    return { activeCount: activeRuns.length, activeRuns }
  }
}

function entryAfter(event: RuntimeEvent, old: RunActivityEntry | undefined, now: number): RunActivityEntry {
  const sessionKey = event.sessionKey ?? old?.sessionKey
  const phase = runPhaseOf(event, old?.phase)
  const isTool =
    event.type === "tool.started" || event.type === "tool.updated" || event.type === "tool.completed"
  const toolName = isTool ? event.name : old?.toolName
  const begun = event.type === "run.started" ? event.startedAt : undefined
  return {
    runId: event.runId,
    ...(sessionKey && { sessionKey }),
    phase,
    ...(phase === "tool" && toolName && { toolName }),
    startedAt: old?.startedAt ?? begun ?? now,
    updatedAt: now,
  }
}
