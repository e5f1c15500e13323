import { readText } from "../../config/edit-file.ts"
import { readDiary } from "./diary-file.ts"
import { dreamer } from "./dreamer.ts"
import { memoryFile } from "./places.ts"
import { memoryStatus } from "./status.ts"

/** All that the default agent dreamt and kept, for a page that shows it. */
export function dreamsOverview() {
  const { workspace } = dreamer()
  const path = memoryFile(workspace)
  const content = readText(path)
  const status = memoryStatus(Infinity)
  return {
    status,
    diary: readDiary(workspace),
    memory: { found: content !== undefined, path, content: content ?? "" },
    signals: [...status.shortTermEntries, ...status.promotedEntries],
  }
}
