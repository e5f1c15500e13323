import { askForKeyRing } from "../../ask-for-key-ring.ts"
import type { StartupStep } from "../step.ts"

export const keyRingStep: StartupStep = {
  name: "key ring",
  inTestMode: true,
  awaited: true,
  run: askForKeyRing,
}
