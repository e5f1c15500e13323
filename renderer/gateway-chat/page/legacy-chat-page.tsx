import { useEffect, useLayoutEffect, useRef, useState } from "react"
import { findSession } from "../../chat-state/sessions/entries.ts"
import { reportHistoryFailure } from "../../chat-state/sessions/switch.ts"
import { useChatStore } from "../../chat-state/store.ts"
import { ChatHeader } from "../../chat-view/page/chat-header.tsx"
import { ChatLayout } from "../../chat-view/page/chat-layout.tsx"
import { useStickToBottom } from "../../chat-view/page/use-stick-to-bottom.ts"
import type { RowsHandle } from "../../chat-view/transcript/scrolled-rows.tsx"
import { ChatView } from "./chat-view.tsx"
import { Directory } from "./directory.tsx"
import { PageComposer } from "./page-composer.tsx"
import { PagePanel } from "./page-panel.tsx"
import { useConversation } from "./use-conversation.ts"
import { useUpkeep } from "./use-upkeep.ts"

/** The same chats as on the other page, straight from the gateway. */
export function LegacyChatPage() {
  const sessionKey = useChatStore(chat => chat.currentSessionKey)
  const session = useChatStore(chat => findSession(chat.sessions, chat.currentSessionKey))
  useUpkeep(sessionKey)

  // The other page opens chats without loading them here.
  useLayoutEffect(() => {
    useChatStore.getState().loadHistory().catch(reportHistoryFailure)
  }, [])
  useEffect(() => () => useChatStore.getState().cleanupEmptySession(sessionKey), [sessionKey])

  const isEmpty = useChatStore(chat => chat.messages.length === 0 && !chat.sending)
  const scroll = useStickToBottom(`${sessionKey} ${isEmpty}`)
  const transcript = useRef<RowsHandle>(null)

  const questionCount = useConversation(chat => chat.turns.length)
  const [directoryKey, setDirectoryKey] = useState<string | null>(null)
  const isDirectoryOpen = directoryKey === sessionKey && questionCount > 1
  const goToQuestion = (key: string) => {
    scroll.leaveBottom()
    transcript.current?.scrollToRow(key)
  }

  return (
    <ChatLayout
      runtime="legacy"
      sessionKey={sessionKey}
      header={
        <ChatHeader
          sessionKey={sessionKey}
          session={session}
          questionCount={questionCount}
          isDirectoryOpen={isDirectoryOpen}
          onToggleDirectory={() => setDirectoryKey(directoryKey === sessionKey ? null : sessionKey)}
        />
      }
      view={<ChatView sessionKey={sessionKey} isEmpty={isEmpty} scroll={scroll} transcriptRef={transcript} />}
      directory={isDirectoryOpen && <Directory onSelect={goToQuestion} />}
      composer={<PageComposer onTurnStart={scroll.scrollToBottom} />}
      panel={containerRef => <PagePanel containerRef={containerRef} />}
    />
  )
}
