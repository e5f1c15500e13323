import type { AcpLoadRequest } from "../../../common/host/chat.ts"
import { useAcpSessionStore } from "../session/store.ts"
import { isSameFolder } from "./real-paths.ts"

export interface ChatPlace {
  sessionKey: string
  workspacePath: string
}

/** The session is loaded, or being loaded, in this folder. */
export function isSessionOpen({ sessionKey, workspacePath }: ChatPlace): boolean {
  const { activeSessionKey, workspaceRoot, cwd } = useAcpSessionStore.getState()
  return (
    activeSessionKey === sessionKey &&
    isSameFolder(workspaceRoot, workspacePath) &&
    isSameFolder(cwd, workspacePath)
  )
}

/** The store still holds the chat that could not be loaded, and the reason. */
export function hasLoadFailed(sessionKey: string): boolean {
  const { activeSessionKey, timeline } = useAcpSessionStore.getState()
  return activeSessionKey === null && timeline.sessionId === sessionKey
}

const pending = new Map<string, Promise<boolean>>()

/** True when the session is shown, false on failure or when the user has gone to another one meanwhile. */
export function loadChat(
  { sessionKey, workspacePath }: ChatPlace,
  createIfMissing: boolean,
): Promise<boolean> {
  const { activeSessionKey, loading, loadSession } = useAcpSessionStore.getState()
  const known = pending.get(sessionKey)
  // One that was overtaken will answer false, whatever it finds.
  if (known && loading && activeSessionKey === sessionKey && isSessionOpen({ sessionKey, workspacePath })) {
    return known
  }
  const request: AcpLoadRequest = { sessionKey, workspaceRoot: workspacePath, cwd: workspacePath }
  const load = loadSession(createIfMissing ? { ...request, createIfMissing } : request).finally(() => {
    if (pending.get(sessionKey) === load) pending.delete(sessionKey)
  })
  pending.set(sessionKey, load)
  return load
}
