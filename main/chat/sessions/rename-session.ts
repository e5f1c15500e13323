import type { SessionsActions } from "../../../common/host/sessions.ts"
import { logger } from "../../core/logger.ts"
import { editSessionIndex } from "./edit-session-index.ts"
import { sessionsDirOf, setSessionLabel } from "./session-index.ts"
import { isSafeId } from "./session-key.ts"

type RenameResult = ReturnType<SessionsActions["rename"]>

const failed = (error: string): RenameResult => ({ success: false, error })

export async function renameSession(key: string, newLabel: string): Promise<RenameResult> {
  const label = newLabel.trim()
  if (!label) return failed("Label cannot be empty")
  const [, agentId = "", ...rest] = key.split(":")
  if (!rest.length) return failed(`Malformed sessionKey: ${key}`)
  if (!isSafeId(agentId)) return failed(`Invalid agentId in sessionKey: ${agentId}`)

  let isFound = false
  await editSessionIndex(sessionsDirOf(agentId), index => {
    isFound = setSessionLabel(index, key, label)
  })
  if (!isFound) return failed(`Session not found in sessions.json: ${key}`)
  logger.info(`[session:rename] key=${key}`)
  return { success: true }
}
