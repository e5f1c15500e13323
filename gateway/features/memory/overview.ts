import { readText } from "../../core/files/edit-json-file.ts"
import { readDiary } from "./diary-file.ts"
import { dreamer } from "./dreamer.ts"
import { memoryFile } from "./paths.ts"
import { memoryStatus } from "./status.ts"

/** All that the default agent dreamt and kept, for a page that shows it. */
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
