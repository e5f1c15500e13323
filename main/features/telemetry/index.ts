import type { Feature } from "../../feature.ts"
import { startTelemetry } from "./telemetry.ts"

/** Sends a few events to the makers of Tessro, unless the user has disabled that. */
export const telemetry: Feature = {
  name: "telemetry",
  async start({ switches }) {
    if (!switches.testMode) await startTelemetry()
  },
}
