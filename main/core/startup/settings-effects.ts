import { buildAppMenu } from "../app-menu.ts"
import type { StartupStep } from "./step.ts"

export const settingsEffectsStep: StartupStep = {
  name: "settings effects",
  inTestMode: true,
  awaited: true,
  async run({ settingsEffects }) {
    const { applyLaunchAtStartup } = await import("../launch-at-startup.ts")
    settingsEffects.launchAtStartupChanged = applyLaunchAtStartup
    settingsEffects.languageChanged = async language => {
      await buildAppMenu(language)
      const { buildTrayMenu } = await import("../tray.ts")
      await buildTrayMenu(language)
    }
  },
}
