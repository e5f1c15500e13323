import { Bot, List, PanelRight, RefreshCw } from "lucide-react"
import { useTranslation } from "react-i18next"
import { useWalletStore } from "../account/wallet/wallet-store.ts"
import { reportHistoryFailure } from "../chat-state/sessions/switch-session.ts"
import { useChatStore } from "../chat-state/use-chat-store.ts"
import { useAgentsStore } from "../core/stores/agents.ts"
import { useArtifactPanelStore } from "../files/artifact-panel-store.ts"
import { cx } from "../ui/cx.ts"
import { IconButton } from "../ui/icon-button.tsx"
import { useCurrentAgent, useCurrentAgentName } from "./current-agent.ts"

export interface ChatToolbarProps {
  questionDirectoryOpen?: boolean
  /** How many prompts of the user this chat has. */
  questionDirectoryCount?: number
  onToggleQuestionDirectory?: () => void
}

/** The actions at the right of the chat page's header. */
export function ChatToolbar({
  questionDirectoryOpen = false,
  questionDirectoryCount = 0,
  onToggleQuestionDirectory,
}: ChatToolbarProps) {
  const { t } = useTranslation("chat")
  const isLoading = useChatStore(chat => chat.loading)
  return (
    <div className="flex min-w-0 items-center gap-1">
      <AgentLabel />
      <WorkspaceButton />
      {questionDirectoryCount > 1 && onToggleQuestionDirectory && (
        <IconButton
          icon={List}
          label={t("questionDirectory.title")}
          aria-pressed={questionDirectoryOpen}
          onClick={onToggleQuestionDirectory}
          className="aria-pressed:bg-accent-soft aria-pressed:text-accent"
        />
      )}
      <IconButton
        icon={RefreshCw}
        label={t("toolbar.refresh")}
        disabled={isLoading}
        onClick={refresh}
        className={isLoading ? "[&_svg]:animate-spin" : ""}
      />
    </div>
  )
}

function refresh(): void {
  useChatStore.getState().refresh().catch(reportHistoryFailure)
  useWalletStore.getState().requestBalanceRefresh()
}

function WorkspaceButton() {
  const { t } = useTranslation("chat")
  const agent = useCurrentAgent()
  const hasNoAgents = useAgentsStore(({ agents }) => agents.length === 0)
  const isShown = useArtifactPanelStore(panel => panel.open && panel.tab === "browser")
  const { openBrowser, close } = useArtifactPanelStore.getState()
  if (!hasNoAgents && !agent?.workspace) return null
  return (
    <IconButton
      icon={PanelRight}
      label={t("toolbar.workspace")}
      aria-pressed={isShown}
      onClick={isShown ? close : openBrowser}
      className="aria-pressed:bg-accent-soft aria-pressed:text-accent"
    />
  )
}

function AgentLabel() {
  const { t } = useTranslation("chat")
  const agent = useCurrentAgentName()
  // Hidden until the agents are loaded: the agent's id would stand there first, only to be replaced by its name. The
  // fixed width has room for any name.
  const isKnown = useAgentsStore(({ agents, error }) => agents.length > 0 || error !== null)
  return (
    <span
      className={cx(
        "mr-1 hidden w-65 min-w-0 items-center justify-end gap-1.5 text-[12px] text-muted lg:flex",
        !isKnown && "invisible",
      )}
    >
      <Bot size={14} aria-hidden className="shrink-0" />
      <span className="max-w-60 truncate">{t("toolbar.currentAgent", { agent })}</span>
    </span>
  )
}
