import { type RefObject, useMemo } from "react"
import { useShallow } from "zustand/react/shallow"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { useCurrentAgent } from "../../chat-view/current-agent.ts"
import { PanelPlace } from "../../files/panel/panel-place.tsx"
import { useConversation } from "../conversation/use-conversation.ts"

interface PagePanelProps {
  containerRef: RefObject<HTMLElement | null>
}

/** The panel beside the chat, with its files. */
export function LegacyPagePanel({ containerRef }: PagePanelProps) {
  // Each piece of a reply makes new turns, but their files stay the same.
  const filesOfTurns = useConversation(useShallow(chat => chat.turns.map(({ files }) => files)))
  const starts = useConversation(useShallow(chat => chat.turns.map(({ start }) => start)))
  const files = useMemo(
    () =>
      filesOfTurns.flatMap((files, turn) =>
        files.map(file => ({ ...file, lastSeenIndex: starts[turn]! + (file.lastSeenIndex ?? 0) })),
      ),
    [filesOfTurns, starts],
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
