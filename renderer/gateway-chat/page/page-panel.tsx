import { type RefObject, useMemo } from "react"
import { useChatStore } from "../../chat-state/store.ts"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { PanelPlace } from "../../files/panel/panel-place.tsx"
import { useArtifactPanelStore } from "../../files/store.ts"
import { useConversation } from "./use-conversation.ts"

interface PagePanelProps {
  containerRef: RefObject<HTMLElement | null>
}

/** The files of the chat beside it, while the user wants to see them. */
export function PagePanel(props: PagePanelProps) {
  const isOpen = useArtifactPanelStore(panel => panel.open)
  return isOpen && <OpenPanel {...props} />
}

function OpenPanel({ containerRef }: PagePanelProps) {
  const turns = useConversation(chat => chat.turns)
  const files = useMemo(
    () =>
      turns.flatMap(({ files, start }) =>
        files.map(file => ({ ...file, lastSeenIndex: start + (file.lastSeenIndex ?? 0) })),
      ),
    [turns],
  )
  const agentId = useChatStore(chat => chat.currentAgentId)
  const agent = useAgentsStore(({ agents }) => agents.find(({ id }) => id === agentId))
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
