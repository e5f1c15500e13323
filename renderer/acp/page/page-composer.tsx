import { useChatStore } from "../../chat-state/store.ts"
import { ChatComposer } from "../../chat-view/composer/composer.tsx"
import { useSettingsStore } from "../../core/stores/settings.ts"
import { useAcpSessionStore } from "../session/store.ts"
import { chooseWorkspace } from "./choose-workspace.ts"
import { sendFromPage } from "./send-prompt.ts"
import type { ChatPage } from "./use-chat-page.ts"
import { useWorkspaceChoices } from "./use-page-place.ts"

interface PageComposerProps {
  page: ChatPage
  onTurnStart: () => void
}

const stop = () =>
  useAcpSessionStore
    .getState()
    .cancel()
    .catch(error => console.error("The reply could not be stopped:", error))

export function PageComposer({ page, onTurnStart }: PageComposerProps) {
  const { sessionKey, session, workspacePath, workspaceStatus, readOnly, isLoading } = page
  const isCancelling = useAcpSessionStore(acp => acp.cancelling)
  const isSending = useAcpSessionStore(acp => acp.sending)
  const hasList = useChatStore(chat => chat.sessionsListed)
  const { label, options } = useWorkspaceChoices(workspacePath)
  return (
    <div className="col-start-1 mx-auto w-full max-w-[calc(42rem+3rem)] px-6 pb-2">
      <ChatComposer
        onSend={(...draft) => sendFromPage({ sessionKey, workspacePath }, draft, onTurnStart)}
        onStop={isCancelling ? undefined : stop}
        // Before the first list nobody knows which chat this is. One that loads takes prompts already.
        disabled={workspaceStatus === "unavailable" || !(session || hasList)}
        sending={isSending || isCancelling}
        workspaceLabel={label}
        workspacePath={workspacePath}
        workspaceOptions={options}
        workspaceReadOnly={readOnly || isLoading}
        onSelectWorkspace={path => useSettingsStore.getState().setChatWorkspacePath(path)}
        onBrowseWorkspaces={chooseWorkspace}
      />
    </div>
  )
}
