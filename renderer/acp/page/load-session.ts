import type { AcpLoadRequest } from "../../../common/host/chat.ts"
import { useAcpSessionStore } from "../session/store.ts"
import { isSameFolder } from "./real-paths.ts"

export interface ChatPlace {
  sessionKey: string
  workspacePath: string
  /** The folder is gone, and the chat can only be read. */
  withoutFolder?: boolean
}

/** The session is loaded, or being loaded, in this folder. */
export function isSessionOpen({ sessionKey, workspacePath, withoutFolder }: ChatPlace): boolean {
  const { activeSessionKey, workspaceRoot, cwd, ...session } = useAcpSessionStore.getState()
  return (
    activeSessionKey === sessionKey &&
    // Once the folder is back, the chat has to get it.
    (withoutFolder || !session.withoutFolder) &&
    isSameFolder(workspaceRoot, workspacePath) &&
    isSameFolder(cwd, workspacePath)
  )
}

/** The store still holds the chat that could not be loaded, and the reason. */
export function hasLoadFailed(sessionKey: string): boolean {
  const { activeSessionKey, timeline } = useAcpSessionStore.getState()
  return activeSessionKey === null && timeline.sessionId === sessionKey
}

/** The agent's own words for a chat that was never answered. It can't be loaded, and is as good as new. */
const neverSent = "reply was never sent"

export function isUnanswered(sessionKey: string): boolean {
  const { error, timeline } = useAcpSessionStore.getState()
  return hasLoadFailed(sessionKey) && timeline.itemOrder.length === 0 && !!error?.includes(neverSent)
}

const pending = new Map<string, Promise<boolean>>()

/** True when the session is shown, false on failure or when the user has gone to another one meanwhile. */
export function loadChat(place: ChatPlace, createIfMissing: boolean): Promise<boolean> {
  const { sessionKey, workspacePath, withoutFolder } = place
  const { activeSessionKey, loading, loadSession } = useAcpSessionStore.getState()
  const known = pending.get(sessionKey)
  // One that was overtaken will answer false, whatever it finds.
  if (known && loading && activeSessionKey === sessionKey && isSessionOpen(place)) {
    return known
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
