import { app } from "#shell"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { fillAt, setAt, valueAt } from "./object-path.ts"

/**
 * A value that the user has set stays. The shipped gateway only reads the first of these: the others are for other
 * versions.
 */
const fixedDefaults: Record<string, unknown> = {
  "agents.defaults.maxConcurrent": 4,
  "agents.defaults.subagents.maxConcurrent": 4,
  "agents.defaults.compaction.truncateAfterCompaction": true,
  "agents.defaults.compaction.maxActiveTranscriptBytes": "20mb",
  "agents.defaults.memorySearch.sync.embeddingBatchTimeoutSeconds": 30,
}

const weekInMinutes = 10_080

export const runtimeDefaults = [
  disableSkillWatcher,
  ...Object.entries(fixedDefaults).map(
    ([path, value]) =>
      (config: JsonObject) =>
        fillAt(config, path, value),
  ),
  disableHeartbeats,
  usePersistentContract,
  setStuckRunTimeouts,
  setSessionIdleTimeout,
]

function disableSkillWatcher(config: JsonObject): void {
  if (app.isPackaged) fillAt(config, "skills.load.watch", false)
}

function usePersistentContract(config: JsonObject): void {
  const contract = "agents.defaults.embeddedAgent.executionContract"
  if ((valueAt(config, contract) ?? "default") === "default") setAt(config, contract, "persistent")
}

/** Sets how long a hanging run may last, even over the user's own values. */
function setStuckRunTimeouts(config: JsonObject): void {
  setAt(config, "diagnostics.stuckSessionWarnMs", 120_000)
  setAt(config, "diagnostics.stuckSessionAbortMs", 180_000)
}

function setSessionIdleTimeout(config: JsonObject): void {
  const resets = ["idleMinutes", "reset", "resetByType", "resetByChannel"]
  if (resets.every(key => valueAt(config, `session.${key}`) === undefined)) {
    setAt(config, "session.idleMinutes", weekInMinutes)
  }
}

function disableHeartbeats(config: JsonObject): void {
  const agents = valueAt(config, "agents.list")
  const hasOwn = Array.isArray(agents) && agents.some(agent => isPlainObject(agent) && "heartbeat" in agent)
  if (!hasOwn) fillAt(config, "agents.defaults.heartbeat", { every: "0m" })
}
