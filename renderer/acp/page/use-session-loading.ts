import { useEffect, useState } from "react"
import { historyLoaders } from "../../chat-state/history-loaders.ts"
import { useChatStore } from "../../chat-state/store.ts"
import { useAcpSessionStore } from "../session/store.ts"
import { type ChatPlace, hasLoadFailed, isSessionOpen, loadChat } from "./load-session.ts"
import type { WorkspaceStatus } from "./use-workspace-check.ts"

interface SessionOfPage extends ChatPlace {
  isListed: boolean
  /** Begun here: there is nothing to load before its first prompt. */
  isLocal: boolean
  workspaceStatus: WorkspaceStatus
  isGatewayReady: boolean
}

/** Brings the chat that the user has chosen into the session store. True while it is still to come. */
export function useSessionLoading(session: SessionOfPage): boolean {
  const { sessionKey, workspacePath, isListed, isLocal, workspaceStatus, isGatewayReady } = session
  const [failedKey, setFailedKey] = useState<string | null>(null)
  const hasList = useChatStore(chat => chat.sessionsListed)
  const isOpen = useAcpSessionStore(() => isSessionOpen(session))
  // A list that could not be read is no empty list: until it is there, nobody knows whether the chat exists.
  const isKnown = isListed || hasList
  useSessionList(isGatewayReady && !hasList)

  useEffect(() => {
    if (isLocal && !isOpen && sessionKey && workspacePath) {
      const place = { sessionKey, workspaceRoot: workspacePath, cwd: workspacePath }
      useAcpSessionStore.getState().prepareLocalSession(place)
    }
  }, [isLocal, isOpen, sessionKey, workspacePath])

  const hasFailed = failedKey === sessionKey
  const isDue =
    !isLocal && !isOpen && !hasFailed && isKnown && isGatewayReady && workspaceStatus === "available"
  useEffect(() => {
    if (!isDue) return
    loadChat({ sessionKey, workspacePath }, !isListed)
      .then(isLoaded => {
        if (isLoaded && !isListed) useChatStore.getState().acknowledgeAcpSessionCreated(sessionKey)
        if (!isLoaded && hasLoadFailed()) setFailedKey(sessionKey)
      })
      .catch(error => console.error("A chat could not be loaded:", error))
  }, [isDue, sessionKey, workspacePath, isListed])

  // Once by itself; then again when the chat is opened anew or the user asks for it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key is what is opened.
  useEffect(() => () => setFailedKey(null), [sessionKey])
  useEffect(() => {
    const repeatFailedLoad = (quiet: boolean) => {
      if (!quiet) setFailedKey(null)
    }
    historyLoaders.add(repeatFailedLoad)
    return () => void historyLoaders.delete(repeatFailedLoad)
  }, [])

  return !isLocal && !isOpen && !hasFailed && workspaceStatus !== "unavailable"
}

const retryMs = 2000

/** Asks for the list of chats until there is one. */
function useSessionList(isMissing: boolean): void {
  useEffect(() => {
    if (!isMissing) return
    let timer: ReturnType<typeof setTimeout>
    const ask = () => {
      useChatStore.getState().loadSessions().catch(console.warn)
      timer = setTimeout(ask, retryMs)
    }
    ask()
    return () => clearTimeout(timer)
  }, [isMissing])
}
