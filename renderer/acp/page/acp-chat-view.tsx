import type { Ref } from "react"
import { LoadingChat, NewChat, NoGateway } from "../../chat-view/page/empty-states.tsx"
import { ScrolledView } from "../../chat-view/page/scrolled-view.tsx"
import type { useStickToBottom } from "../../chat-view/page/use-stick-to-bottom.ts"
import type { RowsHandle } from "../../chat-view/transcript/virtual-rows.tsx"
import { AcpErrorBanner, WorkspaceUnavailableBanner } from "./chat-banners.tsx"
import type { ChatPage } from "./use-chat-page.ts"
import { useTranscriptView } from "./use-transcript-view.ts"

interface ChatViewProps {
  page: ChatPage
  scroll: ReturnType<typeof useStickToBottom>
  transcriptRef: Ref<RowsHandle>
}

/** The part of the page that scrolls: banners, and the transcript or its placeholder. */
export function AcpChatView({ page, scroll, transcriptRef }: ChatViewProps) {
  const { sessionKey, session, workspacePath, workspaceStatus, readOnly, phase } = page
  const ChatTranscript = useTranscriptView(phase === "shown")
  return (
    <ScrolledView
      sessionKey={sessionKey}
      scroll={scroll}
      hasTranscript={phase === "shown"}
      banners={
        workspaceStatus === "unavailable" ? (
          <WorkspaceUnavailableBanner path={workspacePath} readOnly={readOnly} />
        ) : (
          <AcpErrorBanner sessionKey={sessionKey} isNew={session?.createdLocally === true} />
        )
      }
    >
      {startMargin => (
        <>
          {phase === "loading" && <LoadingChat data-testid="acp-chat-loading" />}
          {phase === "no-gateway" && <NoGateway />}
          {phase === "empty" && <NewChat data-testid="acp-chat-empty-state" />}
          {phase === "shown" && ChatTranscript && (
            <ChatTranscript
              key={sessionKey}
              ref={transcriptRef}
              page={page}
              scrollRef={scroll.container}
              startMargin={startMargin}
            />
          )}
        </>
      )}
    </ScrolledView>
  )
}
