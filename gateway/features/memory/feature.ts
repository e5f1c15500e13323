import { requireResponsiveDrive } from "../../core/files/network-drives.ts"
import type { Feature } from "../feature.ts"
import { dreamer } from "./dreamer.ts"
import { tellMemory } from "./instructions.ts"
import { recall } from "./recall.ts"
import { remember } from "./remember.ts"

/** Every command loads this file, and only the running program needs the rest. All of that is done in one folder. */
async function work() {
  await requireResponsiveDrive(dreamer().workspace)
  return await import("./runtime.ts")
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
  instructions: tellMemory,
  start: async () => {
    endDreams = (await work()).startDreams()
  },
  stop: () => endDreams(),
}
