import { lazyActions } from "../../core/host-api/lazy-actions.ts"
import { logger } from "../../core/logger.ts"
import type { Feature } from "../../feature.ts"

/** Skills: folders that each teach an agent one way of working. */
export const skills: Feature = {
  name: "skills",
  host: ({ gatewayManager }) => ({
    skills: {
      ...lazyActions(
        [
          "local",
          "configs",
          "allConfigs",
          "getConfig",
          "updateConfig",
          "updateConfigs",
          "status",
          "update",
          "quickAccess",
        ],
        async () => (await import("./skills-service.ts")).createSkillsHostService(gatewayManager),
      ),
      ...lazyActions(
        [
          "fennoryCapability",
          "fennoryList",
          "fennorySearch",
          "fennoryInstall",
          "fennoryUninstall",
          "fennoryOpenSkillReadme",
          "fennoryOpenSkillPath",
          "applyPreinstalledUpdatesFromGitHub",
        ],
        async () => (await import("./marketplace/marketplace-service.ts")).marketplaceActions,
      ),
    },
  }),
  start({ switches, gatewayBackupFailure }) {
    if (switches.testMode || gatewayBackupFailure) return
    import("./shipped/index.ts")
      .then(({ prepareShippedSkills }) => prepareShippedSkills())
      .catch(error => logger.warn("Failed to prepare the skills that ship with Tessro:", error))
  },
}
