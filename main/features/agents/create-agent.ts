import { existsSync } from "node:fs"
import type { AgentsSnapshot } from "../../../common/host/agents.ts"
import type { JsonObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { managedWorkspaceOf, runtimeDirOf } from "../../gateway/config/agent-folders.ts"
import { withConfigLock } from "../../gateway/config/config-lock.ts"
import { readJsonObject } from "../../gateway/config/json-files.ts"
import { listAt } from "../../gateway/config/object-path.ts"
import { getBrantlixConfigPath } from "../../gateway/config/paths.ts"
import {
  type AgentEntry,
  agentDirOf,
  editableAgentEntries,
  listAgentEntries,
  workspaceOf,
} from "./agent-entries.ts"
import { editAgents } from "./edit-agents.ts"
import { makeFolders, removeFolders } from "./make-folders.ts"
import { newAgentId } from "./new-agent-id.ts"

interface NewAgentOptions {
  /** Copies the main agent's instructions, such as `SOUL.md` and `IDENTITY.md`, to the new agent. */
  inheritWorkspace?: boolean
}

export function createAgent(
  givenName: string,
  { inheritWorkspace = false }: NewAgentOptions = {},
): Promise<AgentsSnapshot> {
  const name = givenName.trim() || "Agent"
  return withConfigLock(async () => {
    // Throws if the file is corrupt, before any folder is created.
    const config = await readJsonObject(getBrantlixConfigPath())
    const id = newAgentId(name, id => isTaken(id, config))
    const entry: AgentEntry = { id, name }
    Object.assign(entry, { workspace: workspaceOf(entry, config), agentDir: agentDirOf(entry) })
    try {
      await makeFolders(entry, config, inheritWorkspace)
      const snapshot = await editAgents(config => {
        editableAgentEntries(config)
        listAt(config, "agents.list").push(entry)
      })
      logger.info("Created agent config entry", { agentId: id, inheritWorkspace })
      return snapshot
    } catch (error) {
      await removeFolders(id)
      throw error
    }
  })
}

/** Whether an agent has this id, or a deleted one has left folders with it: the new agent would inherit its memory. */
function isTaken(id: string, config: JsonObject): boolean {
  const isListed = listAgentEntries(config).some(entry => entry.id.trim().toLowerCase() === id)
  return isListed || existsSync(runtimeDirOf(id)) || existsSync(managedWorkspaceOf(id))
}
