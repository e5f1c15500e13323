import type { StartupStep } from "./step.ts"

export const launchAtStartupStep: StartupStep = {
  name: "launch at login",
  inTestMode: false,
  awaited: true,
  async run() {
    const { applyLaunchAtStartup } = await import("../launch-at-startup.ts")
    await applyLaunchAtStartup()
  },
}
