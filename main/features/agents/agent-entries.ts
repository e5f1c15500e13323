import { join } from "node:path"
import { defaultAccountId } from "../../../common/channel-types.ts"
import { isPlainObject, type JsonObject } from "../../core/plain-object.ts"
import { trimmedText } from "../../core/text-of.ts"
import { setAt, valueAt } from "../../gateway/config/object-path.ts"
import { getBrantlixHome, getBrantlixStateDir } from "../../gateway/config/paths.ts"

export const mainAgentId = "main"
export const mainAgentName = "Tessro"

/** An agent as the configuration holds it, with whatever else stands there. */
export interface AgentEntry extends JsonObject {
  id: string
}

/** The agents that are written down. */
export function storedAgentEntries(config: JsonObject): AgentEntry[] {
  const list = valueAt(config, "agents.list")
  return Array.isArray(list) ? list.filter(isAgentEntry) : []
}

/** The agents that there are: without any written down, the main one. */
export function listAgentEntries(config: JsonObject): AgentEntry[] {
  const stored = storedAgentEntries(config)
  if (stored.length)
    return stored.map(entry => (hasOlderName(entry) ? { ...entry, name: mainAgentName } : entry))
  const workspace = workspaceOf({ id: mainAgentId }, config)
  const agentDir = agentDirOf({ id: mainAgentId })
  return [{ id: mainAgentId, name: mainAgentName, default: true, workspace, agentDir }]
}

/** The same to be changed in place: the main agent gets written down if it wasn't. */
export function editableAgentEntries(config: JsonObject): AgentEntry[] {
  if (!storedAgentEntries(config).length) setAt(config, "agents.list", listAgentEntries(config))
  return storedAgentEntries(config)
}

export function requireAgentEntry(entries: AgentEntry[], agentId: string): AgentEntry {
  const entry = entries.find(({ id }) => id.toLowerCase() === agentId.toLowerCase())
  if (!entry) throw new Error(`Agent "${agentId}" not found`)
  return entry
}

/** Who answers where nobody else is named. */
export const defaultAgentOf = (entries: AgentEntry[]) =>
  (entries.find(entry => entry.default === true) ?? entries[0])!

/** An agent has an account of its own in each channel, and the main one has the first. */
export const ownAccountOf = (agentId: string) => (agentId === mainAgentId ? defaultAccountId : agentId)

const isAgentEntry = (entry: unknown): entry is AgentEntry =>
  isPlainObject(entry) && trimmedText(entry.id) !== undefined

/** The main agent was called so before. */
export const hasOlderName = ({ id, name }: AgentEntry) => id === mainAgentId && name === "Main Agent"

export function workspaceOf({ id, workspace }: AgentEntry, config: JsonObject): string {
  if (id !== mainAgentId) return trimmedText(workspace) ?? `~/.brantlix/workspace-${id}`
  return (
    trimmedText(workspace) ??
    trimmedText(valueAt(config, "agents.defaults.workspace")) ??
    "~/.brantlix/workspace"
  )
}

/** Where an agent's keys lie. */
export function agentDirOf({ id, agentDir }: AgentEntry): string {
  const state = getBrantlixStateDir()
  return (
    trimmedText(agentDir) ??
    join(state === getBrantlixHome() ? "~/.brantlix" : state, "agents", id.toLowerCase(), "agent")
  )
}
