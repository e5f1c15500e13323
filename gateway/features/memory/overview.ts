import { readTextIfExists } from "../../core/files/edit-json-file.ts"
import { readDiary } from "./diary-file.ts"
import { dreamer } from "./dreamer.ts"
import { memoryFile } from "./paths.ts"
import { memoryStatus } from "./status.ts"

/** Returns all that the default agent has dreamt and kept, for the control page. */
export function dreamsOverview() {
  const { workspace } = dreamer()
  const status = memoryStatus(Infinity)
  return {
    status,
    diary: readDiary(workspace).content,
    memory: readTextIfExists(memoryFile(workspace)) ?? "",
    signals: [...status.shortTermEntries, ...status.promotedEntries],
  }
}
