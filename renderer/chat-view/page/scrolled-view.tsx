import { ArrowDown } from "lucide-react"
import type { ReactNode } from "react"
import { useTranslation } from "react-i18next"
import { WaitingMark } from "../../core/chat-list/waiting-mark.tsx"
import { IconButton } from "../../ui/icon-button.tsx"
import { useHeight } from "./use-height.ts"
import type { useStickToBottom } from "./use-stick-to-bottom.ts"

interface ScrolledViewProps {
  sessionKey: string
  scroll: ReturnType<typeof useStickToBottom>
  /** The banners stay at the top while the rest scrolls. */
  banners?: ReactNode
  /** Whether a transcript is shown. Only then is there a button that leads to its end. */
  hasTranscript: boolean
  /** Renders the content. Gets the height of the banners. */
  children: (startMargin: number) => ReactNode
}

/** The part of a chat page that scrolls. */
export function ScrolledView({ sessionKey, scroll, banners, hasTranscript, children }: ScrolledViewProps) {
  const { t } = useTranslation("chat")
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
            <div className="not-empty:pt-3">{banners}</div>
          </div>
          {children(bannersHeight)}
        </div>
      </div>
      {hasTranscript && !scroll.isAtBottom && (
        <div className="absolute bottom-3 left-1/2 -translate-x-1/2">
          <IconButton
            icon={ArrowDown}
            label={t("scrollToLatest")}
            variant="outline"
            data-testid="chat-scroll-to-latest"
            onClick={() => scroll.scrollToBottom("smooth")}
            // The button can appear under a pointer that rests there while the user scrolls, and the view has to scroll
            // on.
            onWheel={({ deltaY }) => scroll.container.current?.scrollBy(0, deltaY)}
            className="rounded-full! shadow-card"
          />
          <span className="absolute top-0 right-0">
            <WaitingMark includesChat={key => key === sessionKey} />
          </span>
        </div>
      )}
    </div>
  )
}
