import type { Feature } from "../features/feature.ts"
import { broadcast, sendEvent } from "../server/connection.ts"
import { onJoin } from "../server/presence.ts"
import { dropOldOutputs } from "../tools/long-output.ts"
import { endAllGroups } from "../tools/process-groups.ts"
import { activeRuns, stopRun } from "./active-run.ts"
import { chatMethods } from "./chat-methods.ts"
import { onRunEvent } from "./emit.ts"
import { restoreDrafts } from "./reply-drafts.ts"
import { closeRunsTable, openRunsTable, storeUnacknowledged, unacknowledged } from "./runs-table.ts"
import { endStuckRuns } from "./stuck-runs.ts"

const stallCheckIntervalMs = 2000
const repeatIntervalMs = 30_000
const cleanupIntervalMs = 60 * 60_000

/**
 * The types of agent events that are stored, and repeated until the application acknowledges them. So far only tests
 * emit such events.
 */
const acknowledgedTypes = ["run.completed", "run.blocked", "run.cancelled"]

export const agentRuns: Feature = {
  name: "agent runs",
  methods: chatMethods,

  start() {
    setInterval(endStuckRuns, stallCheckIntervalMs)
    onRunEvent((event, run) => {
      if (event.type !== "test agent event") return
      const { type, eventId } = (event.payload.data ?? {}) as { type?: string; eventId?: string }
      if (type && eventId && acknowledgedTypes.includes(type))
        storeUnacknowledged(eventId, { ...run, ts: Date.now(), ...event.payload })
    })
    onJoin(connection => {
      for (const payload of unacknowledged()) sendEvent(connection, "agent", payload)
    })
    setInterval(() => {
      for (const payload of unacknowledged()) broadcast("agent", payload)
    }, repeatIntervalMs)
    // These two come last because they fail on a full disk, and runs work without them.
    openRunsTable()
    restoreDrafts()
  },

  ready() {
    setInterval(dropOldOutputs, cleanupIntervalMs)
    dropOldOutputs()
  },

  async stop() {
    const runs = activeRuns()
    for (const run of runs) stopRun(run, "gateway stops")
    await Promise.all([...runs.map(run => run.done), endAllGroups()])
    closeRunsTable()
  },
}
