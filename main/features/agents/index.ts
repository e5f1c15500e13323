import { logger } from "../../core/logger.ts"
import type { Feature } from "../../core/startup/parts.ts"

/** The agents: their names, models and folders, and who of them answers in which messenger. */
export const agents: Feature = {
  name: "agents",
  host({ gatewayManager }) {
    const service = async () => (await import("./agents-service.ts")).createAgentsHostService(gatewayManager)
    return {
      agents: {
        list: async () => (await service()).list(),
        create: async payload => (await service()).create(payload),
        update: async payload => (await service()).update(payload),
        updateModel: async payload => (await service()).updateModel(payload),
        delete: async payload => (await service()).delete(payload),
        assignChannel: async payload => (await service()).assignChannel(payload),
      },
    }
  },
  start(parts) {
    if (parts.switches.testMode) return
    const prepare = async () => {
      // Nothing may write the gateway's files then. Its start tries to save them once more.
      if (parts.gatewayPreparationFailure) return
      const { prepareWorkspaces } = await import("./workspace-files/prepare.ts")
      await prepareWorkspaces()
    }
    const begin = () => void prepare().catch(error => logger.warn("Failed to prepare the workspaces:", error))
    begin()
    parts.gatewayManager.on("status", ({ state }) => {
      if (state === "running") begin()
    })
  },
}
