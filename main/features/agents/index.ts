import { lazyActions } from "../../core/host-api/lazy-actions.ts"
import { logger } from "../../core/logger.ts"
import { firstPaint } from "../../core/window/main-window.ts"
import type { Feature } from "../../feature.ts"

const actions = [
  "list",
  "create",
  "update",
  "updateModel",
  "delete",
  "assignChannel",
  "removeChannel",
] as const

const loadService = () => import("./agents-service.ts")

/** The agents: their names, models and folders, and which of them answers in which messenger. */
export const agents: Feature = {
  name: "agents",
  host: ({ gatewayManager }) => ({
    agents: lazyActions(actions, async () => (await loadService()).createAgentsHostService(gatewayManager)),
  }),
  start(parts) {
    // Loaded as soon as the page has painted: the agents are the first thing that it requests then.
    firstPaint.then(loadService).catch(error => logger.warn("The agents could not be loaded:", error))
    if (parts.switches.testMode) return
    const prepare = async () => {
      // The gateway's files couldn't be backed up, so nothing may write them. The gateway's start retries the backup.
      if (parts.gatewayBackupFailure) return
      const { prepareWorkspaces } = await import("./workspace-files/prepare.ts")
      await prepareWorkspaces()
    }
    const begin = () => void prepare().catch(error => logger.warn("Failed to prepare the workspaces:", error))
    begin()
    // When it starts, the gateway creates files in new workspaces, which need the application's additions, too.
    parts.gatewayManager.on("status", ({ state }) => {
      if (state === "running") begin()
    })
  },
}
