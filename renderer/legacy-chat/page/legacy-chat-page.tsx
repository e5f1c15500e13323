import { useEffect, useLayoutEffect } from "react"
import { findSession } from "../../chat-state/sessions/chat-list-entries.ts"
import { reportHistoryFailure } from "../../chat-state/sessions/switch-session.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { ChatLayout } from "../../chat-view/page/chat-layout.tsx"
import { useStickToBottom } from "../../chat-view/page/use-stick-to-bottom.ts"
import { useConversation } from "../conversation/use-conversation.ts"
import { LegacyChatView } from "./legacy-chat-view.tsx"
import { LegacyPageComposer } from "./legacy-page-composer.tsx"
import { LegacyPagePanel } from "./legacy-page-panel.tsx"
import { LegacyQuestionDirectory } from "./legacy-question-directory.tsx"
import { useBackgroundWork } from "./use-background-work.ts"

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
          <LegacyChatView
            sessionKey={sessionKey}
            isEmpty={isEmpty}
            scroll={scroll}
            transcriptRef={transcript}
          />
        )}
        promptCount={questionCount}
        directory={goToRow => <LegacyQuestionDirectory onSelect={goToRow} />}
        composer={<LegacyPageComposer onTurnStart={scroll.scrollToBottom} />}
        panel={container => <LegacyPagePanel containerRef={container} />}
      />
      <BackgroundWork sessionKey={sessionKey} />
    </>
  )
}

/** A component of its own, since it re-renders with each piece of a reply. The whole page would, otherwise. */
function BackgroundWork({ sessionKey }: { sessionKey: string }) {
  useBackgroundWork(sessionKey)
  return null
}
