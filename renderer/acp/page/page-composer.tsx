import { useChatStore } from "../../chat-state/store.ts"
import { ChatComposer } from "../../chat-view/composer/composer.tsx"
import type { SendPrompt } from "../../chat-view/composer/send-draft.ts"
import { isGatewayReady } from "../../core/gateway-state.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { useSettingsStore } from "../../core/stores/settings.ts"
import { useAcpSessionStore } from "../session/store.ts"
import { chooseWorkspace } from "./choose-workspace.ts"
import { sendFromPage } from "./send-prompt.ts"
import type { ChatPage } from "./use-chat-page.ts"
import { useWorkspaceChoices } from "./use-page-place.ts"
import { useReadyChat } from "./use-ready-chat.ts"

interface PageComposerProps {
  page: ChatPage
  onPrompt: (sessionKey: string) => void
  onTurnStart: () => void
}

const stop = () =>
  useAcpSessionStore
    .getState()
    .cancel()
    .catch(error => console.error("The reply could not be stopped:", error))

export function PageComposer({ page, onPrompt, onTurnStart }: PageComposerProps) {
  const { sessionKey, workspacePath, workspaceStatus, readOnly, isLoading } = page
  const isCancelling = useAcpSessionStore(acp => acp.cancelling)
  const isSending = useAcpSessionStore(acp => acp.sending)
  const { label, options } = useWorkspaceChoices(workspacePath)
  const hasNoWorkspace = workspaceStatus === "unavailable"
  const isReady = workspaceStatus === "available" && !isLoading && !isCancelling
  const hasNoGateway = useGatewayStore(gateway => !isGatewayReady(gateway.status))
  const becomesReady = useReadyChat(sessionKey, isReady, hasNoWorkspace || hasNoGateway)

  const send: SendPrompt = async (...draft) => {
    const [, , targetAgentId] = draft
    if (!isReady && !targetAgentId && !(await becomesReady())) return false
    const turn = sendFromPage({ sessionKey, workspacePath }, draft, onTurnStart)
    // By now it is the one that the message goes to, also when that is another agent's.
    onPrompt(useChatStore.getState().currentSessionKey)
    return turn
  }
  return (
    <div className="col-start-1 mx-auto w-full max-w-[calc(42rem+3rem)] px-6 pb-2">
      <ChatComposer
        onSend={send}
        onStop={isCancelling ? undefined : stop}
        // While the chat loads, only the sending waits: no key that is pressed meanwhile may be lost.
        disabled={hasNoWorkspace}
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
