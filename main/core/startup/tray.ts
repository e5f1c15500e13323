import { firstPaint } from "../main-window.ts"
import type { StartupStep } from "./step.ts"

export const trayStep: StartupStep = {
  name: "tray",
  inTestMode: false,
  awaited: false,
  async run() {
    await firstPaint
    const { createTray } = await import("../tray.ts")
    await createTray()
  },
}
