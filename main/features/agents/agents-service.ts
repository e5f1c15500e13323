import type { AgentsSnapshot } from "../../../common/host/agents.ts"
import type { HostService } from "../../../common/host-api.ts"
import { logger } from "../../core/logger.ts"
import { requiredText } from "../../core/text-of.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import { syncAgentModelRegistries } from "../../providers/gateway-files/agent-registry.ts"
import { scheduleGatewayRefresh } from "../../providers/gateway-files/gateway-refresh.ts"
import { syncProviderAuth } from "../../providers/gateway-files/sync-credentials.ts"
import { assignChannelToAgent } from "./assign-channels.ts"
import { createAgent } from "./create-agent.ts"
import { endChatsOf } from "./end-chats.ts"
import { getAgentsSnapshot } from "./read-snapshot.ts"
import { removeAgentWorkspace } from "./remove-folder.ts"
import { renameAgent, updateAgentModel } from "./update-agent.ts"
import { ensureAppContextMerged } from "./workspace-files/merge-context.ts"

type Gateway = Pick<
  GatewayManager,
  "debouncedReload" | "debouncedRestart" | "getStatus" | "isConnected" | "restart" | "rpc"
>

/** Imported on use: both bring the code of all messengers, and the page requests the agents at its start. */
const loadDeletion = () => import("./delete-agent.ts")
const loadChannelRemoval = () => import("./remove-channel.ts")

export function createAgentsHostService(gateway: Gateway): HostService<"agents"> {
  const scheduleReload = (occasion: string) =>
    scheduleGatewayRefresh(gateway, `[agents] Scheduling Gateway reload after ${occasion}`, {
      onlyIfRunning: true,
    })

  return {
    list: async () => withSuccess(await getAgentsSnapshot()),

    async create(payload) {
      const name = requiredText("name", payload?.name)
      const snapshot = await createAgent(name, { inheritWorkspace: payload.inheritWorkspace === true })
      syncProviderAuth().catch(warn("Failed to sync provider auth after agent creation:"))
      scheduleReload("agent creation")
      ensureAppContextMerged({ waitForAllConfiguredWorkspaces: true }).catch(
        warn("Failed to ensure Tessro context after agent creation:"),
      )
      return withSuccess(snapshot)
    },

    async update(payload) {
      const id = requiredText("id", payload?.id)
      const snapshot = await renameAgent(id, requiredText("name", payload.name))
      scheduleReload("renaming an agent")
      return withSuccess(snapshot)
    },

    /** Needs no reload: the gateway reads the agents' models again before each run. */
    async updateModel(payload) {
      const id = requiredText("id", payload?.id)
      const { modelRef } = payload
      const snapshot = await updateAgentModel(id, typeof modelRef === "string" ? modelRef : null)
      try {
        await syncProviderAuth()
        await syncAgentModelRegistries(new Set([id.toLowerCase()]))
      } catch (error) {
        warn("Failed to sync runtime after updating agent model:")(error)
      }
      return withSuccess(snapshot)
    },

    async delete(payload) {
      const id = requiredText("id", payload?.id)
      const { deleteAgent } = await loadDeletion()
      const { snapshot, removedEntry } = await deleteAgent(id, () => endChatsOf(id, gateway))
      await restartAfterDeletion(gateway)
      await removeAgentWorkspace(removedEntry)
      return withSuccess(snapshot)
    },

    async assignChannel(payload) {
      const id = requiredText("id", payload?.id)
      const channelId = requiredText("channelType", payload.channelType)
      const snapshot = await assignChannelToAgent(id, channelId)
      scheduleReload("assigning a channel")
      return withSuccess(snapshot)
    },

    async removeChannel(payload) {
      const id = requiredText("id", payload?.id)
      const channelId = requiredText("channelType", payload.channelType)
      const { removeChannelOfAgent } = await loadChannelRemoval()
      const snapshot = await removeChannelOfAgent(id, channelId)
      scheduleReload("removing a channel")
      return withSuccess(snapshot)
    },
  }
}

const withSuccess = (snapshot: AgentsSnapshot) => ({ success: true as const, ...snapshot })

const warn = (message: string) => (error: unknown) => logger.warn(`[agents] ${message}`, error)

/** Restarts the gateway. While other agents work, the restart is deferred, and this returns before it. */
async function restartAfterDeletion(gateway: Gateway): Promise<void> {
  const { state, pid } = gateway.getStatus()
  if (state === "stopped") return
  try {
    await gateway.restart("agent_delete")
    if (gateway.getStatus().pid !== pid) {
      logger.info("[agents] Gateway restart completed after agent deletion")
    }
  } catch (error) {
    warn("Gateway restart after agent deletion failed:")(error)
  }
}
