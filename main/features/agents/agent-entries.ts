import { join } from "node:path"
import { defaultAccountId } from "../../../common/channel-types.ts"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { trimmedText } from "../../core/text-of.ts"
import { setAt, valueAt } from "../../gateway/config/object-path.ts"
import { getBrantlixHome, getBrantlixStateDir } from "../../gateway/config/paths.ts"

export const mainAgentId = "main"
export const mainAgentName = "Tessro"

/** An agent in the gateway's configuration. It can have fields that the application doesn't know. */
export interface AgentEntry extends JsonObject {
  id: string
}

/** Returns the agents that the configuration lists, which may be none. */
export function storedAgentEntries(config: JsonObject): AgentEntry[] {
  const list = valueAt(config, "agents.list")
  return Array.isArray(list) ? list.filter(isAgentEntry) : []
}

/** Returns the listed agents, or the main agent if none is listed. */
export function listAgentEntries(config: JsonObject): AgentEntry[] {
  const stored = storedAgentEntries(config)
  if (stored.length)
    return stored.map(entry => (hasLegacyName(entry) ? { ...entry, name: mainAgentName } : entry))
  const workspace = workspaceOf({ id: mainAgentId }, config)
  const agentDir = agentDirOf({ id: mainAgentId })
  return [{ id: mainAgentId, name: mainAgentName, default: true, workspace, agentDir }]
}

/** Returns the listed agents, to be changed in place. If none is listed, first adds the main agent to the list. */
export function editableAgentEntries(config: JsonObject): AgentEntry[] {
  if (!storedAgentEntries(config).length) setAt(config, "agents.list", listAgentEntries(config))
  return storedAgentEntries(config)
}

export function requireAgentEntry(entries: AgentEntry[], agentId: string): AgentEntry {
  const entry = entries.find(({ id }) => id.toLowerCase() === agentId.toLowerCase())
  if (!entry) throw new Error(`Agent "${agentId}" not found`)
  return entry
}

/** Returns the agent that answers where no other is assigned. */
export const defaultAgentOf = (entries: AgentEntry[]) =>
  (entries.find(entry => entry.default === true) ?? entries[0])!

/**
 * Returns the id of an agent's own account, the same in every channel. For the main agent, it is the default account.
 */
export const ownAccountIdOf = (agentId: string) => (agentId === mainAgentId ? defaultAccountId : agentId)

const isAgentEntry = (entry: unknown): entry is AgentEntry =>
  isPlainObject(entry) && trimmedText(entry.id) !== undefined

/** Whether this is the main agent with the name from earlier versions. */
export const hasLegacyName = ({ id, name }: AgentEntry) => id === mainAgentId && name === "Main Agent"

export function workspaceOf({ id, workspace }: AgentEntry, config: JsonObject): string {
  if (id !== mainAgentId) return trimmedText(workspace) ?? `~/.brantlix/workspace-${id}`
  return (
    trimmedText(workspace) ??
    trimmedText(valueAt(config, "agents.defaults.workspace")) ??
    "~/.brantlix/workspace"
  )
}

/** Returns the folder of an agent's API keys. */
export function agentDirOf({ id, agentDir }: AgentEntry): string {
  const state = getBrantlixStateDir()
  return (
    trimmedText(agentDir) ??
    join(state === getBrantlixHome() ? "~/.brantlix" : state, "agents", id.toLowerCase(), "agent")
  )
}
