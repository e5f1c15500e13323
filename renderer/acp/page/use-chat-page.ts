import { useDeferredValue, useMemo } from "react"
import { useChatStore } from "../../chat-state/store.ts"
import { usePagePlace } from "../../chat-view/page/use-page-place.ts"
import { hasNoGateway, isGatewayReady } from "../../core/gateway-state.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { useAcpSessionStore } from "../session/store.ts"
import { isUnanswered } from "./load-session.ts"
import { useSessionLoading } from "./use-session-loading.ts"
import { useTranscriptView } from "./use-transcript-view.ts"
import { useWorkspaceCheck } from "./use-workspace-check.ts"

/**
 * What stands in the place of the transcript: a chat that isn't there yet, one without content, or the transcript
 * itself. "failed" is a chat that exists and could not be loaded, or that can't be begun in a missing folder.
 */
export type ChatPhase = "loading" | "no-gateway" | "empty" | "failed" | "shown"

/** The chat that is chosen, and how far it has come. None of this changes while a reply streams in. */
export function useChatPage() {
  const place = usePagePlace()
  const { sessionKey, session, workspacePath } = place
  const isReady = useGatewayStore(gateway => isGatewayReady(gateway.status))
  const isWithoutGateway = useGatewayStore(hasNoGateway)
  const executionCwd = useAcpSessionStore(acp =>
    acp.activeSessionKey === sessionKey && acp.cwd ? acp.cwd : workspacePath,
  )
  const workspaceStatus = useWorkspaceCheck({ sessionKey, workspacePath, executionCwd }, isReady)
  const isLocal = session?.createdLocally === true
  const isToCome = useSessionLoading({
    sessionKey,
    workspacePath,
    workspaceStatus,
    isListed: session !== undefined,
    isLocal,
    isGatewayReady: isReady,
  })
  const isLoading = useAcpSessionStore(acp => acp.loading) || isToCome
  // Until a chat is loaded, the store still holds the one before.
  const isInStore = useAcpSessionStore(({ timeline }) => timeline.sessionId === sessionKey)
  const hasItems = useAcpSessionStore(({ timeline }) => timeline.itemOrder.length > 0)
  const isOpen = useAcpSessionStore(({ activeSessionKey }) => activeSessionKey === sessionKey)
  const isAsNew = useAcpSessionStore(() => isUnanswered(sessionKey))
  // While it loads the page is busy. With the list of chats the message field can be used, and comes first.
  const hasList = useChatStore(chat => chat.sessionsListed)
  const canShow = useTranscriptView(hasList || hasItems) !== undefined

  let phase: ChatPhase = isLocal || isOpen || isAsNew ? "empty" : "failed"
  if (isWithoutGateway) phase = "no-gateway"
  else if (isLoading) phase = "loading"
  // What was written while the chat loads is there at once.
  if (!isToCome && isInStore && hasItems) phase = canShow ? "shown" : "loading"
  return { ...place, executionCwd, workspaceStatus, phase: useDrawnPhase(sessionKey, phase), isLoading }
}

export type ChatPage = ReturnType<typeof useChatPage>

/** Fewer items are drawn within one frame. */
const manyItems = 500

/**
 * A long transcript is drawn in several tasks, between which the page hears the user. Until it is there, the chat looks
 * as it did before.
 */
function useDrawnPhase(sessionKey: string, phase: ChatPhase): ChatPhase {
  const isLong = useAcpSessionStore(({ timeline }) => timeline.itemOrder.length > manyItems)
  const newest = useMemo(() => ({ sessionKey, phase }), [sessionKey, phase])
  const drawn = useDeferredValue(newest)
  return isLong && phase === "shown" && drawn.sessionKey === sessionKey ? drawn.phase : phase
}
