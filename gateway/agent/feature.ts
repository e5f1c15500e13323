import type { Feature } from "../features/feature.ts"
import { broadcast, sendEvent } from "../server/connection.ts"
import { onJoin } from "../server/presence.ts"
import { dropOldOutputs } from "../tools/long-output.ts"
import { endAllGroups } from "../tools/process-groups.ts"
import { activeRuns, stopRun } from "./active-run.ts"
import { chatMethods } from "./chat-methods.ts"
import { onRunEvent } from "./emit.ts"
import { restoreDrafts } from "./partial-replies.ts"
import { closeRunsTable, keepUnacknowledged, openRunsTable, unacknowledged } from "./runs-table.ts"
import { watchRuns } from "./stuck-runs.ts"

const watchEvery = 2000
const repeatEvery = 30_000
const cleanEvery = 60 * 60_000

/** Decisions about a task, repeated until the application acknowledges them. */
const confirmed = ["run.completed", "run.blocked", "run.cancelled"]

export const agentRuns: Feature = {
  name: "agent runs",
  methods: chatMethods,

  start() {
    setInterval(watchRuns, watchEvery)
    onRunEvent((event, run) => {
      if (event.type !== "test agent event") return
      const { type, eventId } = (event.payload.data ?? {}) as { type?: string; eventId?: string }
      if (type && eventId && confirmed.includes(type))
        keepUnacknowledged(eventId, { ...run, ts: Date.now(), ...event.payload })
    })
    onJoin(connection => {
      for (const payload of unacknowledged()) sendEvent(connection, "agent", payload)
    })
    setInterval(() => {
      for (const payload of unacknowledged()) broadcast("agent", payload)
    }, repeatEvery)
    // These two come last because they fail on a full disk, and runs work without them.
    openRunsTable()
    restoreDrafts()
  },

  ready() {
    setInterval(dropOldOutputs, cleanEvery)
    dropOldOutputs()
  },

  async stop() {
    const runs = activeRuns()
    for (const run of runs) stopRun(run, "gateway stops")
    await Promise.all([...runs.map(run => run.done), endAllGroups()])
    closeRunsTable()
  },
}
