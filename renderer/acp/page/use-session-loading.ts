import { useCallback, useEffect } from "react"
import { sessionHooks } from "../../chat-state/session-hooks.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { useAcpSessionStore } from "../session/use-acp-session-store.ts"
import { type ChatPlace, hasLoadFailed, isSessionOpen, loadChat } from "./load-chat.ts"
import type { WorkspaceStatus } from "./use-workspace-check.ts"

interface SessionOfPage extends Omit<ChatPlace, "withoutFolder"> {
  isListed: boolean
  /** Whether only this page knows the session: there is nothing to load before its first prompt. */
  isLocal: boolean
  workspaceStatus: WorkspaceStatus
  isGatewayReady: boolean
}

/** Loads the selected chat into the session store. Returns true while that has yet to start. */
export function useSessionLoading(session: SessionOfPage): boolean {
  const { sessionKey, workspacePath, isListed, isLocal, workspaceStatus, isGatewayReady } = session
  const hasList = useChatStore(chat => chat.sessionsListed)
  // An existing chat can be read without its folder, but no new chat is created without one.
  const withoutFolder = isListed && workspaceStatus === "unavailable"
  const isOpen = useAcpSessionStore(() => isSessionOpen({ sessionKey, workspacePath, withoutFolder }))
  // A failed load isn't retried immediately: it would fail again, and clear the error before anybody has read it.
  const hasFailed = useAcpSessionStore(() => hasLoadFailed(sessionKey))

  const mustPrepare = isLocal && !isOpen && !hasFailed
  useEffect(() => {
    if (!mustPrepare || !sessionKey || !workspacePath) return
    // A prompt that waited for the list of chats may have opened the session since the last render. Preparing it would
    // remove the prompt.
    if (isSessionOpen({ sessionKey, workspacePath })) return
    useAcpSessionStore
      .getState()
      .prepareLocalSession({ sessionKey, workspaceRoot: workspacePath, cwd: workspacePath })
  }, [mustPrepare, sessionKey, workspacePath])

  const load = useCallback(() => {
    loadChat({ sessionKey, workspacePath, withoutFolder }, !isListed)
      .then(isLoaded => {
        if (isLoaded && !isListed) useChatStore.getState().acknowledgeAcpSessionCreated(sessionKey)
      })
      .catch(error => console.error("A chat could not be loaded:", error))
  }, [sessionKey, workspacePath, withoutFolder, isListed])

  // Until the list of chats has been read, an unlisted chat may still exist.
  const isReadable = workspaceStatus === "available" || withoutFolder
  const canLoad = !isLocal && (isListed || hasList) && isGatewayReady && isReadable
  const isDue = canLoad && !isOpen && !hasFailed
  useEffect(() => {
    if (isDue) load()
  }, [isDue, load])

  // Retries a failed load when the page is opened, when the gateway is back, and when the user selects the chat again.
  useEffect(() => {
    if (!canLoad) return
    const page = {
      load: (quiet: boolean) => {
        if (!quiet && hasLoadFailed(sessionKey)) load()
      },
    }
    page.load(false)
    sessionHooks.add(page)
    return () => void sessionHooks.delete(page)
  }, [canLoad, sessionKey, load])

  return !isLocal && !isOpen && !hasFailed && (isReadable || workspaceStatus === "checking")
}
