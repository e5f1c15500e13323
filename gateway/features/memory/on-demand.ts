/* What the memory's methods need. `feature.ts` imports it only when one of them is called, or the gateway starts. */

import { readDiary } from "./diary-file.ts"
import { dreamer } from "./dreamer.ts"

export { startDreams } from "./dreams.ts"
export { backfillDiary, dedupeDiary, repairSignals, resetDiary, resetGrounded } from "./maintenance.ts"
export { memoryStatus } from "./memory-status.ts"

export const dreamDiary = () => readDiary(dreamer().workspace)
