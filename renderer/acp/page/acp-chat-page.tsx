import { ChatLayout } from "../../chat-view/page/chat-layout.tsx"
import { QuestionDirectory } from "../../chat-view/page/question-directory.tsx"
import { useStickToBottom } from "../../chat-view/page/use-stick-to-bottom.ts"
import { subscribeAcpHostEvents } from "../session/events.ts"
import { useAcpSessionStore } from "../session/store.ts"
import { ChatView } from "./chat-view.tsx"
import { PageComposer } from "./page-composer.tsx"
import { PagePanel } from "./page-panel.tsx"
import { noQuestions, questionEntries } from "./question-entries.ts"
import { useChatPage } from "./use-chat-page.ts"

subscribeAcpHostEvents()

/** The chat page for sessions that use the Agent Client Protocol (ACP). `LegacyChatPage` is the other one. */
export function AcpChatPage() {
  const page = useChatPage()
  const { sessionKey, session, phase } = page
  const scroll = useStickToBottom(`${sessionKey} ${phase === "shown"}`)
  const questions = useAcpSessionStore(({ timeline }) =>
    timeline.sessionId === sessionKey ? questionEntries(timeline) : noQuestions,
  )
  return (
    <ChatLayout
      runtime="acp"
      sessionKey={sessionKey}
      session={session}
      scroll={scroll}
      view={transcript => <ChatView page={page} scroll={scroll} transcriptRef={transcript} />}
      questionCount={questions.length}
      directory={goToRow => <QuestionDirectory entries={questions} onSelect={goToRow} />}
      composer={<PageComposer page={page} onTurnStart={scroll.scrollToBottom} />}
      panel={container => <PagePanel page={page} containerRef={container} />}
    />
  )
}
