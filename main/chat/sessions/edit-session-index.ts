import { setTimeout as wait } from "node:timers/promises"
import { editLiveFile } from "./edit-live-file.ts"
import { parseSessionIndex, type SessionIndex, sessionIndexPath } from "./session-index.ts"

const maxLooks = 10
const gatewayWriteMs = 20

/**
 * The gateway writes back what it read a moment ago, and with it undoes an edit that was made in between. So each
 * edit is looked at again once such a write must be through.
 */
export async function editSessionIndex(
  sessionsDir: string,
  change: (index: SessionIndex) => void,
): Promise<void> {
  const edit = (text: string) => {
    const index = parseSessionIndex(text)
    const before = JSON.stringify(index)
    change(index)
    return JSON.stringify(index) === before ? undefined : JSON.stringify(index, null, 2)
  }
  for (let look = 0; look < maxLooks; look++) {
    if (!(await editLiveFile(sessionIndexPath(sessionsDir), edit))) return
    await wait(gatewayWriteMs)
  }
  throw new Error("The gateway keeps undoing the change. Try again in a moment.")
}
