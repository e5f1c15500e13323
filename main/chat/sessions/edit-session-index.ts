import { editLiveFile } from "../../core/files/edit-live-file.ts"
import { parseSessionIndex, type SessionIndex, sessionIndexPath } from "./session-index.ts"

/** Changes the index of an agent's sessions, which the gateway writes as well. */
export async function editSessionIndex(
  sessionsDir: string,
  change: (index: SessionIndex) => void,
): Promise<void> {
  await editLiveFile(sessionIndexPath(sessionsDir), text => {
    const index = parseSessionIndex(text)
    const before = JSON.stringify(index)
    change(index)
    return JSON.stringify(index) === before ? undefined : JSON.stringify(index, null, 2)
  })
}
