import type { AcpLoadRequest } from "../../../common/host/chat.ts"
import { useAcpSessionStore } from "../session/use-acp-session-store.ts"
import { isSameFolder } from "./real-paths.ts"

export interface ChatPlace {
  sessionKey: string
  workspacePath: string
  /** Set if the chat's folder is gone, so that the chat can only be read. */
  withoutFolder?: boolean
}

/** Whether the session is loaded, or being loaded, in this folder. */
export function isSessionOpen({ sessionKey, workspacePath, withoutFolder }: ChatPlace): boolean {
  const { activeSessionKey, workspaceRoot, cwd, ...session } = useAcpSessionStore.getState()
  return (
    activeSessionKey === sessionKey &&
    // A chat that was opened without its folder has to be reopened once the folder is back.
    (withoutFolder || !session.withoutFolder) &&
    isSameFolder(workspaceRoot, workspacePath) &&
    isSameFolder(cwd, workspacePath)
  )
}

/** Whether the last load was for this chat, and failed. The store still holds its timeline. */
export function hasLoadFailed(sessionKey: string): boolean {
  const { activeSessionKey, timeline } = useAcpSessionStore.getState()
  return activeSessionKey === null && timeline.sessionId === sessionKey
}

/**
 * Part of an error that the shipped gateway never returns, but another one may: loading a chat fails, since it was
 * never answered. Such a chat counts as new, and the page hides the error until the user sends a prompt.
 */
const neverSent = "reply was never sent"

export function isUnanswered(sessionKey: string): boolean {
  const { error, timeline } = useAcpSessionStore.getState()
  return hasLoadFailed(sessionKey) && timeline.itemOrder.length === 0 && !!error?.includes(neverSent)
}

/** The running load of each chat, by session key. A second request for the same chat waits for it. */
const pending = new Map<string, Promise<boolean>>()

/**
 * Resolves to true when the session is shown, or to false if loading failed or the user has opened another session
 * meanwhile.
 */
export function loadChat(place: ChatPlace, createIfMissing: boolean): Promise<boolean> {
  const { sessionKey, workspacePath, withoutFolder } = place
  const { activeSessionKey, loading, loadSession } = useAcpSessionStore.getState()
  const pendingLoad = pending.get(sessionKey)
  // Only the load of the shown chat is shared: one that a newer load has replaced returns false even if it succeeds.
  if (pendingLoad && loading && activeSessionKey === sessionKey && isSessionOpen(place)) {
    return pendingLoad
  }
  const request: AcpLoadRequest = {
    sessionKey,
    workspaceRoot: workspacePath,
    cwd: workspacePath,
    ...(createIfMissing && { createIfMissing }),
    ...(withoutFolder && { withoutFolder }),
  }
  const load = loadSession(request).finally(() => {
    if (pending.get(sessionKey) === load) pending.delete(sessionKey)
  })
  pending.set(sessionKey, load)
  return load
}
