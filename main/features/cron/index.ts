import type { Feature } from "../../core/startup/parts.ts"
import { startRepairTimer } from "./repair-timer.ts"

/** Tasks that an agent does by itself at their time. */
export const cron: Feature = {
  name: "scheduled tasks",
  host({ gatewayManager }) {
    const service = async () => (await import("./cron-service.ts")).createCronHostService(gatewayManager)
    return {
      cron: {
        list: async () => (await service()).list(),
        create: async payload => (await service()).create(payload),
        update: async payload => (await service()).update(payload),
        delete: async payload => (await service()).delete(payload),
        toggle: async payload => (await service()).toggle(payload),
        trigger: async payload => (await service()).trigger(payload),
        sessionHistory: async payload => (await service()).sessionHistory(payload),
        deliveryTargets: async () => (await service()).deliveryTargets(),
      },
    }
  },
  start: ({ gatewayManager }) => startRepairTimer(gatewayManager),
}
