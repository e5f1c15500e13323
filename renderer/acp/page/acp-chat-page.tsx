import { ArrowDown } from "lucide-react"
import { useEffect, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { useChatStore } from "../../chat-state/store.ts"
import { ChatComposer } from "../../chat-view/composer/composer.tsx"
import { isGatewayInactive, isGatewayReady } from "../../core/gateway-state.ts"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { useSettingsStore } from "../../core/stores/settings.ts"
import { IconButton } from "../../ui/icon-button.tsx"
import { subscribeAcpHostEvents } from "../session/events.ts"
import { useAcpSessionStore } from "../session/store.ts"
import type { TranscriptHandle } from "../transcript/transcript.tsx"
import { AcpErrorBanner, WorkspaceUnavailableBanner } from "./chat-banners.tsx"
import { ChatHeader } from "./chat-header.tsx"
import { ChatTranscript } from "./chat-transcript.tsx"
import { AcpQuestionDirectory } from "./question-directory.tsx"
import { questionEntries } from "./question-entries.ts"
import { sendFromPage } from "./send-prompt.ts"
import { useHeight } from "./use-height.ts"
import { usePagePlace, useWorkspaceChoices } from "./use-page-place.ts"
import { useSessionLoading } from "./use-session-loading.ts"
import { useStickToBottom } from "./use-stick-to-bottom.ts"
import { useWorkspaceCheck } from "./use-workspace-check.ts"
import { LoadingChat, NewChat, NoGateway } from "./without-transcript.tsx"

subscribeAcpHostEvents()

const noQuestions: ReturnType<typeof questionEntries> = []

/** Where the user works with an agent. */
export function AcpChatPage() {
  const { t } = useTranslation("chat")
  const { sessionKey, session, workspacePath, readOnly } = usePagePlace()
  const isReady = useGatewayStore(gateway => isGatewayReady(gateway.status))
  const hasNoGateway = useGatewayStore(gateway => gateway.isInitialized && isGatewayInactive(gateway.status))
  const executionCwd = useAcpSessionStore(acp =>
    acp.activeSessionKey === sessionKey && acp.cwd ? acp.cwd : workspacePath,
  )
  const workspaceStatus = useWorkspaceCheck({ sessionKey, workspacePath, executionCwd }, isReady)
  const isToCome = useSessionLoading({
    sessionKey,
    workspacePath,
    workspaceStatus,
    isListed: session !== undefined,
    isLocal: session?.createdLocally === true,
    isGatewayReady: isReady,
  })
  useEffect(() => void useAgentsStore.getState().fetchAgents(), [])

  const isLoading = useAcpSessionStore(acp => acp.loading)
  const isBusy = useAcpSessionStore(acp => acp.sending || acp.cancelling)
  const isCancelling = useAcpSessionStore(acp => acp.cancelling)
  // Until a chat is loaded, the store still holds the one before.
  const hasItems = useAcpSessionStore(
    ({ timeline }) => timeline.sessionId === sessionKey && timeline.itemOrder.length > 0,
  )
  const questions = useAcpSessionStore(({ timeline }) =>
    timeline.sessionId === sessionKey ? questionEntries(timeline) : noQuestions,
  )
  const [promptedKey, setPromptedKey] = useState<string | null>(null)
  const [directoryKey, setDirectoryKey] = useState<string | null>(null)
  const isDirectoryOpen = directoryKey === sessionKey && questions.length > 1

  const isShown = hasItems && !isLoading && !isToCome
  const scroll = useStickToBottom(`${sessionKey} ${isShown}`)
  const transcript = useRef<TranscriptHandle>(null)
  const [bannersRef, bannersHeight] = useHeight()
  const { label, options } = useWorkspaceChoices(workspacePath)

  const content = () => {
    if (isShown) {
      return (
        <ChatTranscript
          key={sessionKey}
          ref={transcript}
          sessionKey={sessionKey}
          scrollRef={scroll.container}
          startMargin={bannersHeight}
        />
      )
    }
    if (hasNoGateway && !isLoading) return <NoGateway />
    if (isLoading || isToCome) return <LoadingChat />
    return session?.createdLocally || workspaceStatus === "available" ? <NewChat /> : null
  }

  return (
    <div data-testid="chat-page" data-chat-runtime="acp" className="flex h-full flex-col">
      <ChatHeader
        sessionKey={sessionKey}
        session={session}
        questionCount={questions.length}
        isDirectoryOpen={isDirectoryOpen}
        onToggleDirectory={() => setDirectoryKey(directoryKey === sessionKey ? null : sessionKey)}
      />
      <div className="flex min-h-0 flex-1 flex-col lg:flex-row">
        <div className="flex min-h-0 min-w-0 flex-1 flex-col">
          <div className="relative min-h-0 flex-1">
            <div
              ref={scroll.scrollRef}
              data-testid="chat-scroll-container"
              className="h-full overflow-y-auto overscroll-contain [overflow-anchor:none] [scrollbar-gutter:stable_both-edges]"
            >
              <div
                ref={scroll.contentRef}
                data-testid="chat-scroll-column"
                className="flex min-h-full flex-col px-6 pb-6"
              >
                <div ref={bannersRef} className="sticky top-0 z-10 mx-auto w-full max-w-2xl">
                  <div className="flex flex-col gap-2 not-empty:pt-3">
                    {workspaceStatus === "unavailable" ? (
                      <WorkspaceUnavailableBanner path={workspacePath} readOnly={readOnly} />
                    ) : (
                      <AcpErrorBanner hasPrompted={promptedKey === sessionKey} />
                    )}
                  </div>
                </div>
                {content()}
              </div>
            </div>
            {isShown && !scroll.isAtBottom && (
              <IconButton
                icon={ArrowDown}
                label={t("scrollToLatest")}
                variant="outline"
                data-testid="chat-scroll-to-latest"
                onClick={() => scroll.scrollToBottom("smooth")}
                className="absolute! bottom-3 left-1/2 -translate-x-1/2 rounded-full! shadow-card"
              />
            )}
          </div>
          <div className="mx-auto w-full max-w-[calc(42rem+3rem)] shrink-0 px-6 pb-3">
            <ChatComposer
              disabled={
                isLoading || isCancelling || isToCome || !workspacePath || workspaceStatus !== "available"
              }
              sending={isBusy}
              workspaceLabel={label}
              workspacePath={workspacePath}
              workspaceOptions={options}
              workspaceReadOnly={readOnly}
              onSelectWorkspace={path => useSettingsStore.getState().setChatWorkspacePath(path)}
              onStop={() => useAcpSessionStore.getState().cancel().catch(console.error)}
              onSend={async (...draft) => {
                if (!sessionKey || !workspacePath || workspaceStatus !== "available") return false
                const turn = sendFromPage({ sessionKey, workspacePath }, draft, scroll.scrollToBottom)
                setPromptedKey(useChatStore.getState().currentSessionKey)
                return turn
              }}
            />
          </div>
        </div>
        {isDirectoryOpen && (
          <AcpQuestionDirectory
            entries={questions}
            onSelect={itemId => {
              scroll.leaveBottom()
              transcript.current?.scrollToItem(itemId)
            }}
          />
        )}
      </div>
    </div>
  )
}
