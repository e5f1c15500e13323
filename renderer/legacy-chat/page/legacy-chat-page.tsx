import { useEffect, useLayoutEffect } from "react"
import { findSession } from "../../chat-state/sessions/entries.ts"
import { reportHistoryFailure } from "../../chat-state/sessions/switch.ts"
import { useChatStore } from "../../chat-state/store.ts"
import { ChatLayout } from "../../chat-view/page/chat-layout.tsx"
import { useStickToBottom } from "../../chat-view/page/use-stick-to-bottom.ts"
import { useConversation } from "../conversation/use-conversation.ts"
import { ChatView } from "./chat-view.tsx"
import { Directory } from "./directory.tsx"
import { PageComposer } from "./page-composer.tsx"
import { PagePanel } from "./page-panel.tsx"
import { useUpkeep } from "./use-upkeep.ts"

/** The chat page that uses the gateway's chat methods instead of ACP. It shows the same chats as `AcpChatPage`. */
export function LegacyChatPage() {
  const sessionKey = useChatStore(chat => chat.currentSessionKey)
  const session = useChatStore(chat => findSession(chat.sessions, chat.currentSessionKey))

  // The other page opens chats without loading them into this store.
  useLayoutEffect(() => {
    useChatStore.getState().loadHistory().catch(reportHistoryFailure)
  }, [])
  useEffect(() => () => useChatStore.getState().cleanupEmptySession(sessionKey), [sessionKey])

  const isEmpty = useChatStore(chat => chat.messages.length === 0 && !chat.sending)
  const scroll = useStickToBottom(`${sessionKey} ${isEmpty}`)
  const questionCount = useConversation(chat => chat.turns.length)
  return (
    <>
      <ChatLayout
        runtime="legacy"
        sessionKey={sessionKey}
        session={session}
        scroll={scroll}
        view={transcript => (
          <ChatView sessionKey={sessionKey} isEmpty={isEmpty} scroll={scroll} transcriptRef={transcript} />
        )}
        questionCount={questionCount}
        directory={goToRow => <Directory onSelect={goToRow} />}
        composer={<PageComposer onTurnStart={scroll.scrollToBottom} />}
        panel={container => <PagePanel containerRef={container} />}
      />
      <Upkeep sessionKey={sessionKey} />
    </>
  )
}

/** A component of its own, since it re-renders with each piece of a reply. The whole page would, otherwise. */
function Upkeep({ sessionKey }: { sessionKey: string }) {
  useUpkeep(sessionKey)
  return null
}
