import type { StartupStep } from "./step.ts"

export const hostServicesStep: StartupStep = {
  name: "host services",
  inTestMode: true,
  awaited: true,
  async run(parts) {
    try {
      const { registerHostServices } = await import("../host-services.ts")
      registerHostServices(parts)
    } finally {
      parts.hostServicesReady.resolve()
    }
  },
}
