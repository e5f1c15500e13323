import { useRef, useState } from "react"
import { ChatHeader } from "../../chat-view/page/chat-header.tsx"
import { ChatLayout } from "../../chat-view/page/chat-layout.tsx"
import { QuestionDirectory } from "../../chat-view/page/question-directory.tsx"
import { useStickToBottom } from "../../chat-view/page/use-stick-to-bottom.ts"
import type { RowsHandle } from "../../chat-view/transcript/scrolled-rows.tsx"
import { subscribeAcpHostEvents } from "../session/events.ts"
import { useAcpSessionStore } from "../session/store.ts"
import { ChatView } from "./chat-view.tsx"
import { PageComposer } from "./page-composer.tsx"
import { PagePanel } from "./page-panel.tsx"
import { noQuestions, questionEntries } from "./question-entries.ts"
import { useChatPage } from "./use-chat-page.ts"

subscribeAcpHostEvents()

/** Where the user works with an agent. */
export function AcpChatPage() {
  const page = useChatPage()
  const { sessionKey, session, phase } = page
  const scroll = useStickToBottom(`${sessionKey} ${phase === "shown"}`)
  const transcript = useRef<RowsHandle>(null)

  const questions = useAcpSessionStore(({ timeline }) =>
    timeline.sessionId === sessionKey ? questionEntries(timeline) : noQuestions,
  )
  const [directoryKey, setDirectoryKey] = useState<string | null>(null)
  const isDirectoryOpen = directoryKey === sessionKey && questions.length > 1
  const goToQuestion = (itemId: string) => {
    scroll.leaveBottom()
    transcript.current?.scrollToRow(itemId)
  }

  return (
    <ChatLayout
      runtime="acp"
      sessionKey={sessionKey}
      header={
        <ChatHeader
          sessionKey={sessionKey}
          session={session}
          questionCount={questions.length}
          isDirectoryOpen={isDirectoryOpen}
          onToggleDirectory={() => setDirectoryKey(directoryKey === sessionKey ? null : sessionKey)}
        />
      }
      view={<ChatView page={page} scroll={scroll} transcriptRef={transcript} />}
      directory={isDirectoryOpen && <QuestionDirectory entries={questions} onSelect={goToQuestion} />}
      composer={<PageComposer page={page} onTurnStart={scroll.scrollToBottom} />}
      panel={containerRef => <PagePanel page={page} containerRef={containerRef} />}
    />
  )
}
