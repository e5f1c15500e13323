import type { RefObject } from "react"
import { useCurrentAgent } from "../../chat-view/current-agent.ts"
import { useWorkspaceChoices } from "../../chat-view/page/use-open-chat.ts"
import { PanelPlace } from "../../files/panel/panel-place.tsx"
import type { ChatPage } from "./use-chat-page.ts"
import { useFileActivity } from "./use-file-activity.ts"
import { useFileRefreshSignal } from "./use-file-refresh-signal.ts"

interface PagePanelProps {
  page: ChatPage
  containerRef: RefObject<HTMLElement | null>
}

/** The panel beside the chat, with its files. */
export function AcpPagePanel({ page, containerRef }: PagePanelProps) {
  const { fileGroups, uniqueFileCount } = useFileActivity(page)
  const agent = useCurrentAgent()
  const { label } = useWorkspaceChoices(page.workspacePath)
  return (
    <PanelPlace
      containerRef={containerRef}
      acpFileGroups={fileGroups}
      acpUniqueFileCount={uniqueFileCount}
      agent={agent}
      workspacePath={page.workspacePath}
      workspaceLabel={label}
      refreshSignal={useFileRefreshSignal()}
    />
  )
}
