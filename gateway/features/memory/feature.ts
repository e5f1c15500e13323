import { requireResponsiveDrive } from "../../core/files/network-drives.ts"
import type { Feature } from "../feature.ts"
import { dreamer } from "./dreamer.ts"
import { memoryInstructions } from "./memory-instructions.ts"
import { recall } from "./recall.ts"
import { remember } from "./remember.ts"

/**
 * Imported on demand: every command loads this file, but only the running gateway needs the rest. It all works in the
 * dreamer's workspace, so the drive of that is checked first.
 */
async function work() {
  await requireResponsiveDrive(dreamer().workspace)
  return await import("./on-demand.ts")
}

let endDreams = () => {}

export const memory: Feature = {
  name: "memory",
  methods: {
    "doctor.memory.status": async () => (await work()).memoryStatus(),
    "doctor.memory.dreamDiary": async () => (await work()).dreamDiary(),
    "doctor.memory.backfillDreamDiary": async () => (await work()).backfillDiary(),
    "doctor.memory.dedupeDreamDiary": async () => (await work()).dedupeDiary(),
    "doctor.memory.repairDreamingArtifacts": async () => (await work()).repairSignals(),
    "doctor.memory.resetDreamDiary": async () => (await work()).resetDiary(),
    "doctor.memory.resetGroundedShortTerm": async () => (await work()).resetGrounded(),
  },
  tools: [remember, recall],
  instructions: memoryInstructions,
  start: async () => {
    endDreams = (await work()).startDreams()
  },
  stop: () => endDreams(),
}
