import { readDiary } from "./diary-file.ts"
import { dreamer } from "./dreamer.ts"

export { startDreams } from "./dreams.ts"
export { backfillDiary, dedupeDiary, repairSignals, resetDiary, resetGrounded } from "./maintenance.ts"
export { memoryStatus } from "./status.ts"

export const dreamDiary = () => readDiary(dreamer().workspace)
