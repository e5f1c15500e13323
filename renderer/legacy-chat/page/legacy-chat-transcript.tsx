import i18next from "i18next"
import { type Ref, type RefObject, useEffect, useLayoutEffect, useMemo, useRef } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { holdBelowNewRows } from "../../chat-view/page/scrolling.ts"
import { useHeight } from "../../chat-view/page/use-height.ts"
import { type RowsHandle, VirtualRows } from "../../chat-view/transcript/virtual-rows.tsx"
import { Button } from "../../ui/button.tsx"
import { Spinner } from "../../ui/spinner.tsx"
import type { TurnRow } from "../conversation/row-content.ts"
import { useConversation } from "../conversation/use-conversation.ts"
import { type ChatRow, ChatRowView } from "./row-view.tsx"

interface ChatTranscriptProps {
  scrollRef: RefObject<HTMLElement | null>
  startMargin: number
  ref: Ref<RowsHandle>
}

/** The part of the page that re-renders while a reply streams in. */
export function LegacyChatTranscript({ scrollRef, startMargin, ref }: ChatTranscriptProps) {
  const leading = useConversation(chat => chat.leading)
  const turns = useConversation(chat => chat.turns)
  const rows = useMemo(
    () => [
      ...leading.map(row => withIndex(row, 0)),
      ...turns.flatMap(({ rows, start }) => rows.map(row => withIndex(row, start))),
    ],
    [leading, turns],
  )
  const hasGrownAtStart = useGrowthAtStart(rows)
  useLayoutEffect(() => {
    if (hasGrownAtStart && scrollRef.current) holdBelowNewRows(scrollRef.current)
  }, [hasGrownAtStart, scrollRef])
  const [topRef, topHeight] = useHeight()
  return (
    <>
      <div ref={topRef}>
        <EarlierMessages />
      </div>
      <VirtualRows
        ref={ref}
        rows={rows}
        scrollRef={scrollRef}
        startMargin={startMargin + topHeight}
        hasGrownAtStart={hasGrownAtStart}
        onCopyFromStart={notifyPartialCopy}
      >
        {row => <ChatRowView key={row.key} row={row} />}
      </VirtualRows>
    </>
  )
}

function notifyPartialCopy(): void {
  if (!useChatStore.getState().hasMoreHistory) return
  toast.info(i18next.t("chat:copiedFromLoaded"), { id: "copied-from-loaded" })
}

const withIndex = (row: TurnRow, start: number): ChatRow =>
  row.content.kind === "message" && row.content.position !== undefined
    ? { ...row, index: start + row.content.position }
    : row

/** Whether the last change put older messages before the first row. */
function useGrowthAtStart(rows: readonly ChatRow[]): boolean {
  const before = useRef(rows)
  useEffect(() => {
    before.current = rows
  }, [rows])
  if (before.current[0]?.key === rows[0]?.key) return false
  const positions = new Map(rows.map(({ key }, position) => [key, position]))
  const position = before.current.findIndex(({ key }) => positions.has(key))
  return position >= 0 && positions.get(before.current[position]!.key)! > position
}

function EarlierMessages() {
  const { t } = useTranslation("chat")
  const hasMore = useChatStore(chat => chat.hasMoreHistory)
  const isLoading = useChatStore(chat => chat.loadingMoreHistory)
  // Once there were more messages, the button's space stays: the line that is being read must not move.
  const wasShown = useRef(hasMore)
  wasShown.current ||= hasMore
  if (!wasShown.current) return null
  const load = () =>
    useChatStore
      .getState()
      .loadMoreHistory()
      .catch(error => console.error("Earlier messages could not be loaded:", error))
  return (
    <div className="flex h-[52px] items-end justify-center">
      {hasMore && (
        <Button
          data-testid="chat-load-more-history"
          variant="outline"
          size="sm"
          disabled={isLoading}
          onClick={load}
        >
          {isLoading && <Spinner />}
          {t(isLoading ? "loadingMoreHistory" : "loadMoreHistory")}
        </Button>
      )}
    </div>
  )
}
