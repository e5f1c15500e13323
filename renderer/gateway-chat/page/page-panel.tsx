import { type RefObject, useMemo } from "react"
import { useChatStore } from "../../chat-state/store.ts"
import { useCurrentAgent } from "../../chat-view/current-agent.ts"
import { PanelPlace } from "../../files/panel/panel-place.tsx"
import { useConversation } from "../conversation/use-conversation.ts"

interface PagePanelProps {
  containerRef: RefObject<HTMLElement | null>
}

/** The files of the chat, beside it. */
export function PagePanel({ containerRef }: PagePanelProps) {
  const turns = useConversation(chat => chat.turns)
  const files = useMemo(
    () =>
      turns.flatMap(({ files, start }) =>
        files.map(file => ({ ...file, lastSeenIndex: start + (file.lastSeenIndex ?? 0) })),
      ),
    [turns],
  )
  const agent = useCurrentAgent()
  const isSending = useChatStore(chat => chat.sending)
  const askedAt = useChatStore(chat => chat.lastUserMessageAt)
  return (
    <PanelPlace
      containerRef={containerRef}
      files={files}
      agent={agent}
      runStartedAt={askedAt}
      refreshSignal={isSending ? undefined : (askedAt ?? 0)}
    />
  )
}
