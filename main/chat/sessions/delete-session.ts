import type { SessionsActions } from "../../../common/host/sessions.ts"
import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import { deleteSessionTranscriptFiles } from "./delete-transcript-files.ts"
import { editSessionIndex } from "./edit-session-index.ts"
import { resolveTranscriptPath } from "./find-transcript.ts"
import {
  readSessionIndex,
  removeSessionIndexEntry,
  type SessionIndex,
  sessionIndexPath,
  sessionsDirOf,
} from "./session-index.ts"
import { isSafeId } from "./session-key.ts"

type DeleteResult = ReturnType<SessionsActions["delete"]>

const failed = (error: string): DeleteResult => ({ success: false, error })

function refused(error: string, warning = error): DeleteResult {
  logger.warn(`[session:delete] ${warning}`)
  return failed(error)
}

/** Deletes a session's files and then its entry. A session whose transcript can't be deleted stays listed. */
export async function deleteSession(key: string): Promise<DeleteResult> {
  const [, agentId = "", ...rest] = key.split(":")
  if (!rest.length) return failed(`sessionKey has too few parts: ${key}`)
  if (!isSafeId(agentId)) return failed(`Invalid agentId: ${agentId}`)

  const sessionsDir = sessionsDirOf(agentId)
  const indexPath = sessionIndexPath(sessionsDir)
  logger.info(`[session:delete] key=${key} agentId=${agentId}`)
  logger.info(`[session:delete] sessionsJson=${indexPath}`)
  let index: SessionIndex
  try {
    index = await readSessionIndex(sessionsDir)
  } catch (error) {
    return refused(`Could not read sessions.json: ${messageOf(error)}`)
  }

  const transcript = resolveTranscriptPath(index, sessionsDir, key)
  if (!transcript.ok) {
    const { failure } = transcript
    if (failure.kind === "not-found") {
      const raw = JSON.stringify(index[key])
      return refused(
        `Cannot resolve file for session: ${key}`,
        `Cannot resolve file for "${key}". Raw value: ${raw}`,
      )
    }
    return refused(
      `Resolved session path is outside the agent sessions dir: ${failure.resolvedPath}`,
      `Refusing to delete out-of-scope path for "${key}": ${failure.resolvedPath}`,
    )
  }

  const { resolvedSrcPath, sessionsDirAbs, baseId } = transcript
  logger.info(`[session:delete] file: ${resolvedSrcPath}`)
  const { removed, errors } = await deleteSessionTranscriptFiles(sessionsDirAbs, baseId)
  for (const path of removed) logger.info(`[session:delete] Unlinked ${path}`)
  for (const { path, error } of errors) logger.warn(`[session:delete] Failed to unlink ${path}: ${error}`)
  logger.info(`[session:delete] Hard-deleted ${removed.length} file(s) for ${baseId}`)
  const kept = errors.find(({ path }) => path === resolvedSrcPath || path === sessionsDirAbs)
  if (kept) return failed(`Could not delete the session's transcript: ${kept.error}`)

  try {
    await editSessionIndex(sessionsDir, latest => removeSessionIndexEntry(latest, key))
  } catch (error) {
    return refused(`Could not update sessions.json: ${messageOf(error)}`)
  }
  logger.info(`[session:delete] Removed "${key}" from sessions.json`)
  // As long as the session was listed, the gateway may have created its transcript again, for the end of a stopped run.
  const late = await deleteSessionTranscriptFiles(sessionsDirAbs, baseId)
  for (const { path, error } of late.errors)
    logger.warn(`[session:delete] Failed to unlink ${path}: ${error}`)
  return { success: true }
}
