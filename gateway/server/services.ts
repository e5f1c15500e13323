import { acpRelay } from "../acp/relay.ts"
import { agentRuns } from "../agent/feature.ts"
import type { Feature } from "../features/feature.ts"
import { features } from "../features/index.ts"
import { sessions } from "../sessions/feature.ts"
import { basicMethods } from "./basic-methods.ts"
import { pairingMethods } from "./pairing.ts"
import { runListeners } from "./run-listeners.ts"

/** Everything that the running gateway offers, in the order in which it starts. */
export const services: Feature[] = [
  basicMethods,
  { name: "pairing", methods: pairingMethods },
  sessions,
  runListeners,
  agentRuns,
  acpRelay,
  ...features,
]
