import { firstPaint } from "../../window/main-window.ts"
import type { StartupStep } from "../step.ts"

export const trayStep: StartupStep = {
  name: "tray",
  inTestMode: false,
  awaited: false,
  async run() {
    await firstPaint
    const [{ createTray }, { checkForUpdates }] = await Promise.all([
      import("../../window/tray.ts"),
      import("../../../features/updates/index.ts"),
    ])
    await createTray(checkForUpdates)
  },
}
