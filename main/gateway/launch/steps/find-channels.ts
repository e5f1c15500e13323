import { readConfiguredChannels } from "../../config/channel-lists.ts"
import { listPluginsToMaintain } from "../../plugins/install/maintain.ts"
import type { MaintenanceStep } from "../types.ts"

export const findChannelsStep: MaintenanceStep = {
  timing: "configuredChannelsMs",
  async run(run) {
    const { config, channels } = await readConfiguredChannels()
    run.configuredChannels = channels
    run.pluginsToMaintain = listPluginsToMaintain(channels, config)
  },
  onFailure: { warn: "Failed to auto-upgrade plugins:" },
}
