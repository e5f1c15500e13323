import { useEffect, useLayoutEffect, useRef, useState } from "react"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { useArtifactPanelStore } from "../../files/store.ts"
import { subscribeAcpHostEvents } from "../session/events.ts"
import { useAcpSessionStore } from "../session/store.ts"
import type { TranscriptHandle } from "../transcript/transcript.tsx"
import { ChatHeader } from "./chat-header.tsx"
import { ChatView } from "./chat-view.tsx"
import { PageComposer } from "./page-composer.tsx"
import { PagePanel } from "./page-panel.tsx"
import { AcpQuestionDirectory } from "./question-directory.tsx"
import { noQuestions, questionEntries } from "./question-entries.ts"
import { useChatPage } from "./use-chat-page.ts"
import { useStickToBottom } from "./use-stick-to-bottom.ts"

subscribeAcpHostEvents()

/** Where the user works with an agent. */
export function AcpChatPage() {
  const page = useChatPage()
  const { sessionKey, session, phase } = page
  useEffect(() => void useAgentsStore.getState().fetchAgents(), [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: what it showed belongs to the chat before.
  useLayoutEffect(() => useArtifactPanelStore.getState().close(), [sessionKey])
  const whole = useRef<HTMLDivElement>(null)

  const scroll = useStickToBottom(`${sessionKey} ${phase === "shown"}`)
  const transcript = useRef<TranscriptHandle>(null)

  const questions = useAcpSessionStore(({ timeline }) =>
    timeline.sessionId === sessionKey ? questionEntries(timeline) : noQuestions,
  )
  const [directoryKey, setDirectoryKey] = useState<string | null>(null)
  const isDirectoryOpen = directoryKey === sessionKey && questions.length > 1
  const goToQuestion = (itemId: string) => {
    scroll.leaveBottom()
    transcript.current?.scrollToItem(itemId)
  }

  return (
    <div ref={whole} data-testid="chat-page" data-chat-runtime="acp" className="flex h-full">
      <div className="@container flex min-w-0 flex-1 flex-col">
        <ChatHeader
          sessionKey={sessionKey}
          session={session}
          questionCount={questions.length}
          isDirectoryOpen={isDirectoryOpen}
          onToggleDirectory={() => setDirectoryKey(directoryKey === sessionKey ? null : sessionKey)}
        />
        <div className="grid min-h-0 flex-1 grid-cols-[minmax(0,1fr)] grid-rows-[minmax(0,1fr)_auto_auto] @min-[700px]:grid-cols-[minmax(0,1fr)_auto] @min-[700px]:grid-rows-[minmax(0,1fr)_auto]">
          <ChatView page={page} scroll={scroll} transcriptRef={transcript} />
          {isDirectoryOpen && <AcpQuestionDirectory entries={questions} onSelect={goToQuestion} />}
          <PageComposer page={page} onTurnStart={scroll.scrollToBottom} />
        </div>
      </div>
      <PagePanel page={page} containerRef={whole} />
    </div>
  )
}
