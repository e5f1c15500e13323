import { useCallback, useEffect } from "react"
import { historyLoaders } from "../../chat-state/history-loaders.ts"
import { useChatStore } from "../../chat-state/store.ts"
import { useAcpSessionStore } from "../session/store.ts"
import { type ChatPlace, hasLoadFailed, isSessionOpen, loadChat } from "./load-session.ts"
import type { WorkspaceStatus } from "./use-workspace-check.ts"

interface SessionOfPage extends Omit<ChatPlace, "withoutFolder"> {
  isListed: boolean
  /** Begun here: there is nothing to load before its first prompt. */
  isLocal: boolean
  workspaceStatus: WorkspaceStatus
  isGatewayReady: boolean
}

/** Brings the chat that the user has chosen into the session store. True while it is still to come. */
export function useSessionLoading(session: SessionOfPage): boolean {
  const { sessionKey, workspacePath, isListed, isLocal, workspaceStatus, isGatewayReady } = session
  const hasList = useChatStore(chat => chat.sessionsListed)
  // What was said in a chat can be read without its folder. A new one is not begun in none.
  const withoutFolder = isListed && workspaceStatus === "unavailable"
  const isOpen = useAcpSessionStore(() => isSessionOpen({ sessionKey, workspacePath, withoutFolder }))
  // It would fail again at once, and the reason would be gone before it is read.
  const hasFailed = useAcpSessionStore(() => hasLoadFailed(sessionKey))

  const mustPrepare = isLocal && !isOpen && !hasFailed
  useEffect(() => {
    if (!mustPrepare || !sessionKey || !workspacePath) return
    // A message that waited for the list of chats has opened the chat in this very moment, and stands there.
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

  // A list that could not be read is no empty list: until it is there, nobody knows whether the chat exists.
  const isReadable = workspaceStatus === "available" || withoutFolder
  const canLoad = !isLocal && (isListed || hasList) && isGatewayReady && isReadable
  const isDue = canLoad && !isOpen && !hasFailed
  useEffect(() => {
    if (isDue) load()
  }, [isDue, load])

  // One that has failed is tried again when its page is opened, when the gateway is back and when the user asks for it.
  useEffect(() => {
    if (!canLoad) return
    const page = {
      load: (quiet: boolean) => {
        if (!quiet && hasLoadFailed(sessionKey)) load()
      },
    }
    page.load(false)
    historyLoaders.add(page)
    return () => void historyLoaders.delete(page)
  }, [canLoad, sessionKey, load])

  return !isLocal && !isOpen && !hasFailed && (isReadable || workspaceStatus === "checking")
}
