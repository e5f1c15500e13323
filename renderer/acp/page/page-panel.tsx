import type { RefObject } from "react"
import { useChatStore } from "../../chat-state/store.ts"
import { useWorkspaceChoices } from "../../chat-view/page/use-page-place.ts"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { PanelPlace } from "../../files/panel/panel-place.tsx"
import { useArtifactPanelStore } from "../../files/store.ts"
import type { ChatPage } from "./use-chat-page.ts"
import { useFileActivity } from "./use-file-activity.ts"
import { useLastWriting } from "./use-last-writing.ts"

interface PagePanelProps {
  page: ChatPage
  containerRef: RefObject<HTMLElement | null>
}

/** The files of the chat beside it, while the user wants to see them. */
export function PagePanel(props: PagePanelProps) {
  const isOpen = useArtifactPanelStore(panel => panel.open)
  return isOpen && <OpenPanel {...props} />
}

function OpenPanel({ page, containerRef }: PagePanelProps) {
  const { fileGroups, uniqueFileCount } = useFileActivity(page)
  const agentId = useChatStore(chat => chat.currentAgentId)
  const agent = useAgentsStore(({ agents }) => agents.find(({ id }) => id === agentId))
  const { label } = useWorkspaceChoices(page.workspacePath)
  return (
    <PanelPlace
      containerRef={containerRef}
      acpFileGroups={fileGroups}
      acpUniqueFileCount={uniqueFileCount}
      agent={agent}
      workspacePath={page.workspacePath}
      workspaceLabel={label}
      refreshSignal={useLastWriting()}
    />
  )
}
