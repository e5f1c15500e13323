import { lazyActions } from "../../core/host-api/lazy-actions.ts"
import type { Feature } from "../../feature.ts"
import { startRepairTimer } from "./repair-timer.ts"

/** Scheduled tasks, which an agent runs automatically. */
export const cron: Feature = {
  name: "scheduled tasks",
  host: ({ gatewayManager }) => ({
    cron: lazyActions(
      ["list", "create", "update", "delete", "toggle", "trigger", "sessionHistory", "deliveryTargets"],
      async () => (await import("./cron-service.ts")).createCronHostService(gatewayManager),
    ),
  }),
  start: ({ gatewayManager }) => startRepairTimer(gatewayManager),
}
