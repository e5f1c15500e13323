import type { Feature } from "../../feature.ts"
import { startTelemetry } from "./telemetry.ts"

/** A few events for the makers of Tessro, unless the user says no. */
export const telemetry: Feature = {
  name: "telemetry",
  async start({ switches }) {
    if (!switches.testMode) await startTelemetry()
  },
}
