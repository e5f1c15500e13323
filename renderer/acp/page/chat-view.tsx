import { ArrowDown } from "lucide-react"
import type { Ref } from "react"
import { useTranslation } from "react-i18next"
import { WaitingMark } from "../../core/sessions/waiting-mark.tsx"
import { IconButton } from "../../ui/icon-button.tsx"
import type { TranscriptHandle } from "../transcript/transcript.tsx"
import { AcpErrorBanner, WorkspaceUnavailableBanner } from "./chat-banners.tsx"
import { ChatTranscript } from "./chat-transcript.tsx"
import type { ChatPage } from "./use-chat-page.ts"
import { useHeight } from "./use-height.ts"
import type { useStickToBottom } from "./use-stick-to-bottom.ts"
import { LoadingChat, NewChat, NoGateway } from "./without-transcript.tsx"

interface ChatViewProps {
  page: ChatPage
  scroll: ReturnType<typeof useStickToBottom>
  transcriptRef: Ref<TranscriptHandle>
}

/** The part of the page that scrolls: banners, and the transcript or what stands in its place. */
export function ChatView({ page, scroll, transcriptRef }: ChatViewProps) {
  const { t } = useTranslation("chat")
  const { sessionKey, session, workspacePath, workspaceStatus, readOnly, phase } = page
  const [bannersRef, bannersHeight] = useHeight()
  return (
    <div className="relative min-h-0">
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
            <div className="not-empty:pt-3">
              {workspaceStatus === "unavailable" ? (
                <WorkspaceUnavailableBanner path={workspacePath} readOnly={readOnly} />
              ) : (
                <AcpErrorBanner sessionKey={sessionKey} isNew={session?.createdLocally === true} />
              )}
            </div>
          </div>
          {phase === "loading" && <LoadingChat />}
          {phase === "no-gateway" && <NoGateway />}
          {phase === "empty" && <NewChat />}
          {phase === "shown" && (
            <ChatTranscript
              key={sessionKey}
              ref={transcriptRef}
              page={page}
              scrollRef={scroll.container}
              startMargin={bannersHeight}
            />
          )}
        </div>
      </div>
      {phase === "shown" && !scroll.isAtBottom && (
        <div className="absolute bottom-3 left-1/2 -translate-x-1/2">
          <IconButton
            icon={ArrowDown}
            label={t("scrollToLatest")}
            variant="outline"
            data-testid="chat-scroll-to-latest"
            onClick={() => scroll.scrollToBottom("smooth")}
            className="rounded-full! shadow-card"
          />
          <span className="absolute top-0 right-0">
            <WaitingMark isWaiting={key => key === sessionKey} />
          </span>
        </div>
      )}
    </div>
  )
}
