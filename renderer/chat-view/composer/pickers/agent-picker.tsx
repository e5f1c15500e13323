import { Bot, X } from "lucide-react"
import { useEffect } from "react"
import { useTranslation } from "react-i18next"
import { useShallow } from "zustand/react/shallow"
import type { AgentRecord } from "../../../../common/host/agents.ts"
import { beginsNewChat, checkMainChat } from "../../../chat-state/main-chat.ts"
import { useChatStore } from "../../../chat-state/use-chat-store.ts"
import { useAgentsStore } from "../../../core/stores/agents.ts"
import { translateMessage } from "../../../core/translate-message.ts"
import { MenuCheckItem } from "../../../ui/dropdown-menu.tsx"
import { IconButton } from "../../../ui/icon-button.tsx"
import { focusComposer } from "../composer-focus.ts"
import { setDraft, useDraft } from "../draft.ts"
import { PickerMenu } from "./picker-menu.tsx"

function useOtherAgents() {
  const currentId = useChatStore(chat => chat.currentAgentId)
  return useAgentsStore(useShallow(({ agents }) => agents.filter(({ id }) => id !== currentId)))
}

const setTarget = (targetAgentId: string | null) => setDraft({ targetAgentId })

const choose = (agent: AgentRecord) =>
  checkMainChat(agent)
    .then(() => setTarget(agent.id))
    .catch(error => console.error("An agent could not be chosen:", error))

/** Lets the user send the next message to another agent than the chat's own. */
export function AgentPicker({ disabled }: { disabled: boolean }) {
  const { t } = useTranslation("chat")
  const agents = useOtherAgents()
  const targetId = useDraft(draft => draft.targetAgentId)
  const isGone = targetId !== null && !agents.some(({ id }) => id === targetId)
  useEffect(() => {
    if (isGone) setTarget(null)
  }, [isGone])

  if (!agents.length) return null
  return (
    <PickerMenu
      title={t("composer.agentPickerTitle")}
      trigger={
        <IconButton
          icon={Bot}
          label={t("composer.pickAgent")}
          disabled={disabled}
          className={targetId ? "bg-accent-soft text-accent" : ""}
        />
      }
    >
      {agents.map(agent => (
        <MenuCheckItem key={agent.id} checked={agent.id === targetId} onSelect={() => choose(agent)}>
          {agent.name || agent.id}
          <span className="ml-2 text-[11px] text-faint">{translateMessage(agent.modelDisplay)}</span>
        </MenuCheckItem>
      ))}
    </PickerMenu>
  )
}

/** Returns the agent that gets the next message instead of the chat's own, if one was chosen. */
export function useTargetAgent() {
  const targetId = useDraft(draft => draft.targetAgentId)
  return useOtherAgents().find(({ id }) => id === targetId)
}

export function TargetChip() {
  const { t } = useTranslation("chat")
  const target = useTargetAgent()
  if (!target) return null
  return (
    <div className="flex min-h-[24px] flex-wrap items-center gap-x-2 gap-y-1">
      <button
        type="button"
        title={t("composer.clearTarget")}
        onClick={() => {
          setTarget(null)
          focusComposer()
        }}
        className="flex h-[24px] max-w-60 items-center gap-1.5 rounded-lg bg-accent-soft px-2 font-medium text-[12px] text-accent hover:text-accent-hover active:text-accent-press"
      >
        <span className="truncate">{t("composer.targetChip", { agent: target.name || target.id })}</span>
        <X size={12} aria-hidden className="shrink-0" />
      </button>
      <span className="text-[12px] text-muted">
        {t(beginsNewChat(target) ? "composer.beginsNewChat" : "composer.goesOnInMainChat")}
      </span>
    </div>
  )
}
