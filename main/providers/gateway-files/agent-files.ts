import { join } from "node:path"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { runtimeDirOf } from "../../gateway/config/agent-folders.ts"
import { readGatewayConfigRaw } from "../../gateway/config/gateway-config.ts"
import { updateJsonFile } from "../../gateway/config/json-files.ts"
import { valueAt } from "../../gateway/config/object-path.ts"
import { quarantineIfCorrupt } from "../../gateway/config/quarantine-config.ts"

export interface AgentModel {
  id: string
  /** The agent's own model, or else the default one. */
  modelRef: string | null
}

/** Returns the agents of a configuration, or only "main" if it has none. Their ids are in lower case. */
export function listAgentModels(config: JsonObject): AgentModel[] {
  const inherited = modelRefOf(valueAt(config, "agents.defaults.model"))
  const list = valueAt(config, "agents.list")
  const agents = new Map<string, AgentModel>()
  for (const entry of Array.isArray(list) ? list : []) {
    const id = isPlainObject(entry) && typeof entry.id === "string" ? entry.id.trim().toLowerCase() : ""
    if (id && !agents.has(id)) agents.set(id, { id, modelRef: modelRefOf(entry.model) ?? inherited })
  }
  return agents.size ? [...agents.values()] : [{ id: "main", modelRef: inherited }]
}

/** Returns the model of a setting: "provider/model", or an object with that as `primary`. */
export function modelRefOf(choice: unknown): string | null {
  const ref = isPlainObject(choice) ? choice.primary : choice
  return (typeof ref === "string" && ref.trim()) || null
}

/** Returns the ids of all agents, including those that have no files of their own yet. */
export async function listAgentIds(): Promise<string[]> {
  return listAgentModels(await readGatewayConfigRaw()).map(({ id }) => id)
}

type AgentFile = "auth-profiles.json" | "auth-state.json" | "models.json"

export function agentFilePath(agentId: string, file: AgentFile): string {
  return join(runtimeDirOf(agentId), "agent", file)
}

/**
 * Changes an agent's file, which the gateway writes as well. `change` returns false to leave it alone. Resolves with
 * whether it was changed.
 */
export async function changeAgentFile(
  agentId: string,
  file: AgentFile,
  change: (content: JsonObject) => boolean,
): Promise<boolean> {
  const path = agentFilePath(agentId, file)
  await quarantineIfCorrupt(path)
  let hasChanged = false
  await updateJsonFile(path, content => {
    hasChanged = change(content)
    return hasChanged ? content : undefined
  })
  return hasChanged
}
