import { useDeferredValue, useMemo } from "react"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { useOpenChat } from "../../chat-view/page/use-open-chat.ts"
import { hasNoGateway, isGatewayReady } from "../../core/gateway-state.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { useAcpSessionStore } from "../session/use-acp-session-store.ts"
import { isWithdrawn } from "../timeline/group-turns.ts"
import { isUnanswered } from "./load-chat.ts"
import { useSessionLoading } from "./use-session-loading.ts"
import { useTranscriptView } from "./use-transcript-view.ts"
import { useWorkspaceCheck } from "./use-workspace-check.ts"

/**
 * What the page shows: the transcript (`shown`) or a placeholder. `failed` is an existing chat that could not be
 * loaded, or one that can't be created because its folder is missing.
 */
export type ChatPhase = "loading" | "no-gateway" | "empty" | "failed" | "shown"

/** Returns the selected chat and its loading state. Nothing in it changes while a reply streams in. */
export function useChatPage() {
  const place = useOpenChat()
  const { sessionKey, session, workspacePath } = place
  const isReady = useGatewayStore(gateway => isGatewayReady(gateway.status))
  const isWithoutGateway = useGatewayStore(hasNoGateway)
  const executionCwd = useAcpSessionStore(acp =>
    acp.activeSessionKey === sessionKey && acp.cwd ? acp.cwd : workspacePath,
  )
  const workspaceStatus = useWorkspaceCheck({ sessionKey, workspacePath, executionCwd }, isReady)
  const isLocal = session?.createdLocally === true
  const isLoadPending = useSessionLoading({
    sessionKey,
    workspacePath,
    workspaceStatus,
    isListed: session !== undefined,
    isLocal,
    isGatewayReady: isReady,
  })
  const isLoading = useAcpSessionStore(acp => acp.loading) || isLoadPending
  // Until the chat is loaded, the store still holds the previous one.
  const isInStore = useAcpSessionStore(({ timeline }) => timeline.sessionId === sessionKey)
  // A dismissed message is still in the timeline.
  const hasItems = useAcpSessionStore(({ timeline }) =>
    timeline.itemOrder.some(id => !isWithdrawn(timeline.itemsById.get(id)!)),
  )
  const isOpen = useAcpSessionStore(({ activeSessionKey }) => activeSessionKey === sessionKey)
  const isAsNew = useAcpSessionStore(() => isUnanswered(sessionKey))
  // Loading the view's code blocks the page, so it waits for the list of chats, which enables the composer.
  const hasList = useChatStore(chat => chat.sessionsListed)
  const canShow = useTranscriptView(hasList || hasItems) !== undefined

  let phase: ChatPhase = isLocal || isOpen || isAsNew ? "empty" : "failed"
  if (isWithoutGateway) phase = "no-gateway"
  else if (isLoading) phase = "loading"
  // A prompt that was written while the chat loads is shown immediately.
  if (!isLoadPending && isInStore && hasItems) phase = canShow ? "shown" : "loading"
  return { ...place, executionCwd, workspaceStatus, phase: useDeferredPhase(sessionKey, phase), isLoading }
}

export type ChatPage = ReturnType<typeof useChatPage>

/** Smaller timelines render within one frame. */
const maxItemsPerFrame = 500

/**
 * Lets React render a long transcript in several tasks, so that the page responds to input in between. Returns the
 * previous phase until the transcript is ready.
 */
function useDeferredPhase(sessionKey: string, phase: ChatPhase): ChatPhase {
  const isLong = useAcpSessionStore(({ timeline }) => timeline.itemOrder.length > maxItemsPerFrame)
  const newest = useMemo(() => ({ sessionKey, phase }), [sessionKey, phase])
  const drawn = useDeferredValue(newest)
  return isLong && phase === "shown" && drawn.sessionKey === sessionKey ? drawn.phase : phase
}
