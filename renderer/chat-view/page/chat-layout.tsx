import { type ReactNode, type Ref, type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react"
import type { ChatSessionSummary } from "../../chat-state/types.ts"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { useArtifactPanelStore } from "../../files/artifact-panel-store.ts"
import type { RowsHandle } from "../transcript/virtual-rows.tsx"
import { ChatHeader } from "./chat-header.tsx"
import type { useStickToBottom } from "./use-stick-to-bottom.ts"

interface ChatLayoutProps {
  runtime: string
  sessionKey: string
  session: ChatSessionSummary | undefined
  scroll: ReturnType<typeof useStickToBottom>
  view: (transcript: Ref<RowsHandle>) => ReactNode
  promptCount: number
  /** Renders the list of the user's prompts while it is open: beside the view, or below it if the page is narrow. */
  directory: (goToRow: (key: string) => void) => ReactNode
  /** The composer, with the banners above it. */
  composer: ReactNode
  /** Renders the chat's files while their panel is open. Gets the element whose width it shares. */
  panel: (container: RefObject<HTMLElement | null>) => ReactNode
}

/** The layout of the chat pages of all runtimes. */
export function ChatLayout(props: ChatLayoutProps) {
  const { runtime, sessionKey, session, scroll, view, promptCount, directory, composer, panel } = props
  const whole = useRef<HTMLDivElement>(null)
  const transcript = useRef<RowsHandle>(null)
  useEffect(() => void useAgentsStore.getState().fetchAgents(), [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: `sessionKey` closes the panel with its chat.
  useLayoutEffect(() => useArtifactPanelStore.getState().close(), [sessionKey])

  const [directoryKey, setDirectoryKey] = useState<string | null>(null)
  const isDirectoryOpen = directoryKey === sessionKey && promptCount > 1
  const goToRow = (key: string) => {
    scroll.leaveBottom()
    transcript.current?.scrollToRow(key)
  }
  return (
    <div ref={whole} data-testid="chat-page" data-chat-runtime={runtime} className="flex h-full">
      <div className="@container flex min-w-0 flex-1 flex-col">
        <ChatHeader
          sessionKey={sessionKey}
          session={session}
          promptCount={promptCount}
          isDirectoryOpen={isDirectoryOpen}
          onToggleDirectory={() => setDirectoryKey(directoryKey === sessionKey ? null : sessionKey)}
        />
        <div className="grid min-h-0 flex-1 grid-cols-[minmax(0,1fr)] grid-rows-[minmax(0,1fr)_auto_auto] @min-[700px]:grid-cols-[minmax(0,1fr)_auto] @min-[700px]:grid-rows-[minmax(0,1fr)_auto]">
          {view(transcript)}
          {isDirectoryOpen && directory(goToRow)}
          <div className="col-start-1 mx-auto w-full max-w-[calc(42rem+3rem)] px-6 pb-2">{composer}</div>
        </div>
      </div>
      <WhilePanelIsOpen>{() => panel(whole)}</WhilePanelIsOpen>
    </div>
  )
}

/** A component of its own, so that opening the panel doesn't re-render the conversation. */
const WhilePanelIsOpen = ({ children }: { children: () => ReactNode }) =>
  useArtifactPanelStore(panel => panel.open) && children()
