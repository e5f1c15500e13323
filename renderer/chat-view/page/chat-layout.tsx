import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef } from "react"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { useArtifactPanelStore } from "../../files/store.ts"

interface ChatLayoutProps {
  runtime: string
  sessionKey: string
  header: ReactNode
  view: ReactNode
  /** Beside the view, or below it where there is too little room. */
  directory: ReactNode
  /** The message field, and what has its place above it. */
  composer: ReactNode
  /** Gets the element whose width it shares. */
  panel: (containerRef: RefObject<HTMLElement | null>) => ReactNode
}

/** Where everything stands on a chat page. */
export function ChatLayout({
  runtime,
  sessionKey,
  header,
  view,
  directory,
  composer,
  panel,
}: ChatLayoutProps) {
  const whole = useRef<HTMLDivElement>(null)
  useEffect(() => void useAgentsStore.getState().fetchAgents(), [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: what it showed belongs to the chat before.
  useLayoutEffect(() => useArtifactPanelStore.getState().close(), [sessionKey])
  return (
    <div ref={whole} data-testid="chat-page" data-chat-runtime={runtime} className="flex h-full">
      <div className="@container flex min-w-0 flex-1 flex-col">
        {header}
        <div className="grid min-h-0 flex-1 grid-cols-[minmax(0,1fr)] grid-rows-[minmax(0,1fr)_auto_auto] @min-[700px]:grid-cols-[minmax(0,1fr)_auto] @min-[700px]:grid-rows-[minmax(0,1fr)_auto]">
          {view}
          {directory}
          <div className="col-start-1 mx-auto w-full max-w-[calc(42rem+3rem)] px-6 pb-2">{composer}</div>
        </div>
      </div>
      {panel(whole)}
    </div>
  )
}
