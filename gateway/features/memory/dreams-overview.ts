import { readText } from "../../tools/untrusted-text.ts"
import { readDiary } from "./diary-file.ts"
import { dreamer } from "./dreamer.ts"
import { memoryFile } from "./memory-paths.ts"
import { memoryStatus } from "./memory-status.ts"

/** Returns the default agent's diary, MEMORY.md and signals, for the control page. */
export function dreamsOverview() {
  const { workspace } = dreamer()
  const status = memoryStatus(Infinity)
  return {
    status,
    diary: readDiary(workspace).content,
    memory: readText(memoryFile(workspace)) ?? "",
    signals: [...status.shortTermEntries, ...status.promotedEntries],
  }
}
