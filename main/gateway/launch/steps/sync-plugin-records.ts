import { removeLegacyConfigInstallMetadata } from "../../plugins/records/legacy-config-records.ts"
import { syncInstallRecords } from "../../plugins/records/sync-records.ts"
import { timed } from "../timed.ts"
import type { MaintenanceStep } from "../types.ts"

export const syncPluginRecordsStep: MaintenanceStep = {
  timing: "trustedPluginInstallSyncMs",
  async run({ maintenance, timingsMs }) {
    const isDone =
      syncInstallRecords() &&
      (await timed(timingsMs, "legacyPluginInstallMetadataCleanupMs", removeLegacyConfigInstallMetadata))
    if (!isDone) maintenance["plugin-maintenance"] = { executed: true, reason: "task-failed" }
  },
  onFailure: { warn: "Failed to auto-upgrade plugins:" },
}
