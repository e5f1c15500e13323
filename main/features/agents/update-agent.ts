import type { AgentsSnapshot } from "../../../common/host/agents.ts"
import { parseModelRef } from "../../../common/model-refs.ts"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { valueAt } from "../../gateway/config/object-path.ts"
import { editableAgentEntries, requireAgentEntry } from "./agent-entries.ts"
import { editAgents } from "./edit-agents.ts"

export async function renameAgent(agentId: string, newName: string): Promise<AgentsSnapshot> {
  const name = newName.trim() || "Agent"
  const snapshot = await editAgents(config => {
    requireAgentEntry(editableAgentEntries(config), agentId).name = name
  })
  logger.info("Updated agent name", { agentId })
  return snapshot
}

/** Sets an agent's own model. With null, the agent uses the default model. */
export async function updateAgentModel(agentId: string, modelRef: string | null): Promise<AgentsSnapshot> {
  const primary = modelRef?.trim() || null
  const snapshot = await editAgents(config => {
    const entry = requireAgentEntry(editableAgentEntries(config), agentId)
    if (!primary) {
      delete entry.model
      return
    }
    if (!parseModelRef(primary)) throw new Error('modelRef must be in "provider/model" format')
    const fallbacks = defaultFallbacks(config).filter(ref => ref !== primary)
    entry.model = { primary, ...(fallbacks.length && { fallbacks }) }
  })
  logger.info("Updated agent model", { agentId, modelRef: primary })
  return snapshot
}

function defaultFallbacks(config: JsonObject): string[] {
  const model = valueAt(config, "agents.defaults.model")
  const stored = isPlainObject(model) && Array.isArray(model.fallbacks) ? model.fallbacks : []
  const refs = stored.flatMap(ref => (typeof ref === "string" && parseModelRef(ref) ? [ref.trim()] : []))
  return [...new Set(refs)]
}
