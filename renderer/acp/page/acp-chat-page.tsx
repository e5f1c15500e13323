import { ChatLayout } from "../../chat-view/page/chat-layout.tsx"
import { QuestionDirectory } from "../../chat-view/page/question-directory.tsx"
import { useStickToBottom } from "../../chat-view/page/use-stick-to-bottom.ts"
import { subscribeAcpHostEvents } from "../session/events.ts"
import { useAcpSessionStore } from "../session/use-acp-session-store.ts"
import { AcpChatView } from "./acp-chat-view.tsx"
import { AcpPageComposer } from "./acp-page-composer.tsx"
import { AcpPagePanel } from "./acp-page-panel.tsx"
import { noEntries, questionEntries } from "./question-entries.ts"
import { useChatPage } from "./use-chat-page.ts"

subscribeAcpHostEvents()

/** The chat page for sessions that use the Agent Client Protocol (ACP). `LegacyChatPage` is the other one. */
export function AcpChatPage() {
  const page = useChatPage()
  const { sessionKey, session, phase } = page
  const scroll = useStickToBottom(`${sessionKey} ${phase === "shown"}`)
  const entries = useAcpSessionStore(({ timeline }) =>
    timeline.sessionId === sessionKey ? questionEntries(timeline) : noEntries,
  )
  return (
    <ChatLayout
      runtime="acp"
      sessionKey={sessionKey}
      session={session}
      scroll={scroll}
      view={transcript => <AcpChatView page={page} scroll={scroll} transcriptRef={transcript} />}
      promptCount={entries.length}
      directory={goToRow => <QuestionDirectory entries={entries} onSelect={goToRow} />}
      composer={<AcpPageComposer page={page} onTurnStart={scroll.scrollToBottom} />}
      panel={container => <AcpPagePanel page={page} containerRef={container} />}
    />
  )
}
