import { askForKeyRing } from "../../secret-text.ts"
import type { StartupStep } from "../step.ts"

export const keyRingStep: StartupStep = {
  name: "key ring",
  inTestMode: true,
  awaited: true,
  run: askForKeyRing,
}
