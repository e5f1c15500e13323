import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { ChatComposer } from "../../chat-view/composer/composer.tsx"
import { chooseWorkspace } from "../../chat-view/page/choose-workspace.ts"
import { useAnnouncedEnd } from "../../chat-view/page/use-announced-end.ts"
import { useWorkspaceChoices } from "../../chat-view/page/use-open-chat.ts"
import { useAcpSessionStore } from "../session/use-acp-session-store.ts"
import { sendFromPage } from "./send-prompt.ts"
import type { ChatPage } from "./use-chat-page.ts"

interface PageComposerProps {
  page: ChatPage
  onTurnStart: () => void
}

const stop = () =>
  useAcpSessionStore
    .getState()
    .cancel()
    .catch(error => console.error("The reply could not be stopped:", error))

export function AcpPageComposer({ page, onTurnStart }: PageComposerProps) {
  const { sessionKey, session, workspacePath, workspaceStatus, readOnly, isLoading } = page
  // While the gateway restarts, the store still holds the previous chat. The Stop button must not stop that one.
  const isOpen = useAcpSessionStore(acp => acp.activeSessionKey === sessionKey)
  const isCancelling = useAcpSessionStore(acp => acp.cancelling) && isOpen
  const isSending = useAcpSessionStore(acp => acp.sending) && isOpen
  useAnnouncedEnd(sessionKey, isSending || isCancelling)
  const hasList = useChatStore(chat => chat.sessionsListed)
  const { label, options, select } = useWorkspaceChoices(workspacePath)
  return (
    <ChatComposer
      onSend={(...draft) => sendFromPage({ sessionKey, workspacePath }, draft, onTurnStart)}
      onStop={isCancelling ? undefined : stop}
      disabled={workspaceStatus === "unavailable"}
      // The page doesn't know which chat this is until the list of chats has loaded. A chat that is still loading
      // already accepts prompts.
      early={!(session || hasList)}
      sending={isSending || isCancelling}
      workspaceLabel={label}
      workspacePath={workspacePath}
      workspaceOptions={options}
      workspaceReadOnly={readOnly || isLoading}
      onSelectWorkspace={select}
      onBrowseWorkspaces={chooseWorkspace}
    />
  )
}
