import { loadedOnUse } from "../../core/host-api/lazy-actions.ts"
import type { Feature } from "../../feature.ts"
import { startRepairTimer } from "./repair-timer.ts"

/** Tasks that an agent does by itself at their time. */
export const cron: Feature = {
  name: "scheduled tasks",
  host: ({ gatewayManager }) => ({
    cron: loadedOnUse(
      ["list", "create", "update", "delete", "toggle", "trigger", "sessionHistory", "deliveryTargets"],
      async () => (await import("./cron-service.ts")).createCronHostService(gatewayManager),
    ),
  }),
  start: ({ gatewayManager }) => startRepairTimer(gatewayManager),
}
