import { toChannelType } from "../../../common/channel-types.ts"
import type { AgentRecord, AgentsSnapshot } from "../../../common/host/agents.ts"
import type { JsonObject } from "../../../common/plain-object.ts"
import { agentSessionKey } from "../../../common/session-keys.ts"
import { trimmedText } from "../../core/text-of.ts"
import { listConfiguredChannels } from "../../gateway/config/channel-lists.ts"
import { valueAt } from "../../gateway/config/object-path.ts"
import { modelRefOf } from "../../providers/gateway-files/agent-files.ts"
import {
  type AgentEntry,
  agentDirOf,
  defaultAgentOf,
  listAgentEntries,
  mainAgentId,
  mainAgentName,
  workspaceOf,
} from "./agent-entries.ts"
import { findChannelOwners } from "./channel-owners.ts"

/** Describes the agents of a configuration, and in which channels each of them answers. */
export function buildAgentsSnapshot(config: JsonObject): AgentsSnapshot {
  const entries = listAgentEntries(config).filter(isFirstOfItsId)
  const defaultAgentId = defaultAgentOf(entries).id
  const defaultModelRef = modelRefOf(valueAt(config, "agents.defaults.model"))
  const channels = listConfiguredChannels(config)
  const owners = findChannelOwners(config, channels, normalId(defaultAgentId))
  return {
    agents: entries.map(entry => ({
      ...describeAgent(entry, config, defaultModelRef),
      isDefault: entry.id === defaultAgentId,
      channelTypes: channels.filter(channel => owners.has(channel, normalId(entry.id))).map(toChannelType),
    })),
    defaultAgentId,
    defaultModelRef,
    configuredChannelTypes: channels.map(toChannelType),
    channelOwners: owners.channels,
    channelAccountOwners: owners.accounts,
  }
}

/** Returns the accounts in which an agent answers, each as "channel:account". */
export const accountsOwnedBy = ({ channelAccountOwners }: AgentsSnapshot, agentId: string) =>
  Object.keys(channelAccountOwners).filter(account => channelAccountOwners[account] === normalId(agentId))

const normalId = (agentId: string) => agentId.trim().toLowerCase()

/**
 * Whether no earlier agent has the same id, ignoring case. The gateway ignores a second one, and changes to it would
 * apply to the first.
 */
const isFirstOfItsId = ({ id }: AgentEntry, index: number, entries: AgentEntry[]) =>
  entries.findIndex(other => normalId(other.id) === normalId(id)) === index

function describeAgent(
  entry: AgentEntry,
  config: JsonObject,
  defaultModelRef: string | null,
): Omit<AgentRecord, "isDefault" | "channelTypes"> {
  const { id } = entry
  const overrideModelRef = modelRefOf(entry.model)
  const modelRef = overrideModelRef ?? defaultModelRef
  const mainKey = trimmedText(valueAt(config, "session.mainKey"))?.toLowerCase() ?? "main"
  return {
    id,
    name: trimmedText(entry.name) ?? (id === mainAgentId ? mainAgentName : id),
    modelDisplay: modelRef?.split("/").at(-1) || "Not configured",
    modelRef,
    overrideModelRef,
    inheritedModel: !overrideModelRef && defaultModelRef !== null,
    workspace: workspaceOf(entry, config),
    agentDir: agentDirOf(entry),
    mainSessionKey: agentSessionKey(normalId(id), mainKey),
  }
}
