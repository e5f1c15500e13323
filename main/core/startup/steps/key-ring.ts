import { unlockKeyRing } from "../../unlock-key-ring.ts"
import type { StartupStep } from "../step.ts"

export const keyRingStep: StartupStep = {
  name: "key ring",
  inTestMode: true,
  awaited: true,
  run: unlockKeyRing,
}
