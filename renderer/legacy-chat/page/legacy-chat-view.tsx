import type { Ref } from "react"
import { useTranslation } from "react-i18next"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { LoadingChat, NewChat, NoGateway } from "../../chat-view/page/empty-states.tsx"
import { ScrolledView } from "../../chat-view/page/scrolled-view.tsx"
import { useMinimumVisible } from "../../chat-view/page/use-minimum-visible.ts"
import type { useStickToBottom } from "../../chat-view/page/use-stick-to-bottom.ts"
import type { RowsHandle } from "../../chat-view/transcript/virtual-rows.tsx"
import { hasNoGateway } from "../../core/gateway-state.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { Spinner } from "../../ui/spinner.tsx"
import { LegacyChatTranscript } from "./legacy-chat-transcript.tsx"

interface ChatViewProps {
  sessionKey: string
  /** Whether the chat has no messages, and none is being sent. */
  isEmpty: boolean
  scroll: ReturnType<typeof useStickToBottom>
  transcriptRef: Ref<RowsHandle>
}

/** The part of the page that scrolls: the transcript or its placeholder. */
export function LegacyChatView({ sessionKey, isEmpty, scroll, transcriptRef }: ChatViewProps) {
  const isLoading = useChatStore(chat => chat.loading)
  const isSending = useChatStore(chat => chat.sending)
  const isCovered = useMinimumVisible(isLoading && !isEmpty && !isSending)
  return (
    <ScrolledView sessionKey={sessionKey} scroll={scroll} hasTranscript={!isEmpty}>
      {startMargin => (
        <>
          {isEmpty ? (
            <EmptyChat isLoading={isLoading} />
          ) : (
            <LegacyChatTranscript
              key={sessionKey}
              ref={transcriptRef}
              scrollRef={scroll.container}
              startMargin={startMargin}
            />
          )}
          {isCovered && !isEmpty && <LoadingOverlay />}
        </>
      )}
    </ScrolledView>
  )
}

function EmptyChat({ isLoading }: { isLoading: boolean }) {
  const { t } = useTranslation("chat")
  const isWithoutGateway = useGatewayStore(hasNoGateway)
  if (isWithoutGateway) return <NoGateway />
  if (isLoading) return <LoadingChat data-testid="chat-loading" />
  return (
    <NewChat data-testid="chat-welcome">
      <p className="flex flex-wrap justify-center gap-2">
        {[t("welcome.askQuestions"), t("welcome.creativeTasks"), t("welcome.brainstorming")].map(text => (
          <span key={text} className="rounded-full border border-line px-3 py-1 text-[13px] text-muted">
            {text}
          </span>
        ))}
      </p>
    </NewChat>
  )
}

const LoadingOverlay = () => (
  <div
    data-testid="chat-loading-overlay"
    className="absolute inset-0 z-20 flex items-center justify-center bg-canvas/60 text-muted"
  >
    <Spinner className="size-5!" />
  </div>
)
