import type { AgentsSnapshot } from "../../../common/host/agents.ts"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { isSafeId } from "../../chat/sessions/session-key.ts"
import { logger } from "../../core/logger.ts"
import { runtimeDirOf } from "../../gateway/config/agent-folders.ts"
import { withConfigLock } from "../../gateway/config/config-lock.ts"
import { listAt, setAt } from "../../gateway/config/object-path.ts"
import { deleteChannelAccountsOfAgent } from "../channels/config/delete-channel.ts"
import {
  type AgentEntry,
  defaultAgentOf,
  mainAgentId,
  ownAccountIdOf,
  requireAgentEntry,
  storedAgentEntries,
} from "./agent-entries.ts"
import { accountsOwnedBy, buildAgentsSnapshot } from "./agents-snapshot.ts"
import { bindingsWithout } from "./bindings.ts"
import { editAgents } from "./edit-agents.ts"
import { getAgentsSnapshot } from "./read-snapshot.ts"
import { removeUnusedFolder } from "./remove-folder.ts"

/**
 * Removes an agent and the channel accounts that were made for it from the configuration, then its chats and keys.
 * `endChats` is called before the files are removed: a run that is still writing its reply would recreate them.
 */
export async function deleteAgent(
  agentId: string,
  endChats: () => Promise<void>,
): Promise<{ snapshot: AgentsSnapshot; removedEntry: AgentEntry }> {
  if (agentId.toLowerCase() === mainAgentId) throw new Error("The main agent cannot be deleted")
  let removedEntry!: AgentEntry
  const snapshot = await withConfigLock(async () => {
    let owned: string[] = []
    await editAgents(config => {
      owned = accountsOwnedBy(buildAgentsSnapshot(config), agentId)
      removedEntry = removeEntry(config, agentId)
    })
    await deleteChannelAccountsOfAgent(removedEntry.id, ownAccountIdOf(removedEntry.id), owned)
    return getAgentsSnapshot()
  })
  await endChats()
  if (isSafeId(agentId)) {
    const runtimeDir = runtimeDirOf(agentId)
    await removeUnusedFolder(runtimeDir).catch(error =>
      logger.warn("Failed to remove agent runtime directory", { agentId, runtimeDir, error }),
    )
  }
  logger.info("Deleted agent config entry", { agentId })
  return { snapshot, removedEntry }
}

function removeEntry(config: JsonObject, agentId: string): AgentEntry {
  const entries = storedAgentEntries(config)
  const removed = requireAgentEntry(entries, agentId)
  const next = entries.find(({ id }) => id !== removed.id)
  if (next && defaultAgentOf(entries).id === removed.id) next.default = true
  const isKept = (entry: unknown) => !isPlainObject(entry) || entry.id !== removed.id
  setAt(config, "agents.list", listAt(config, "agents.list").filter(isKept))
  const normalId = agentId.trim().toLowerCase()
  if (Array.isArray(config.bindings)) {
    config.bindings = bindingsWithout(config, binding => binding.agentId.trim().toLowerCase() === normalId)
  } else {
    delete config.bindings
  }
  return removed
}
