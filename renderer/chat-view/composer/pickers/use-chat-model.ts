import { useEffect, useMemo, useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { AgentRecord } from "../../../../common/host/agents.ts"
import { mainChatOf } from "../../../chat-state/main-chat.ts"
import { useChatStore } from "../../../chat-state/use-chat-store.ts"
import { errorMessage } from "../../../core/errors.ts"
import { useAgentsStore } from "../../../core/stores/agents.ts"
import {
  disambiguateChoices,
  findModelChoice,
  modelChoicesForRuntime,
  modelRefDisplayName,
  pickDefaultModelRef,
} from "../../../core/stores/model-choices.ts"
import { useProvidersStore } from "../../../core/stores/providers.ts"
import { useCurrentAgent } from "../../current-agent.ts"

/**
 * Returns the model that answers in the open chat, or in the chat of the agent `target`, and the models to choose from.
 */
export function useChatModel(target?: AgentRecord) {
  const { t } = useTranslation("chat")
  const accounts = useProvidersStore(providers => providers.accounts)
  const statuses = useProvidersStore(providers => providers.statuses)
  const defaultAccountId = useProvidersStore(providers => providers.defaultAccountId)
  const choices = useMemo(
    () => disambiguateChoices(modelChoicesForRuntime(accounts, statuses, defaultAccountId), accounts),
    [accounts, statuses, defaultAccountId],
  )

  const shownKey = useChatStore(chat => chat.currentSessionKey)
  const sessionKey = target ? mainChatOf(target).sessionKey : shownKey
  const sessionModel = useChatStore(chat => chat.sessions.find(({ key }) => key === sessionKey)?.model)
  const currentAgent = useCurrentAgent()
  const agent = target ?? currentAgent
  const defaultRef = useAgentsStore(store => pickDefaultModelRef(agent, choices, store.defaultModelRef))

  // The chosen model, until the session itself has it.
  const [pendingRef, setPendingRef] = useState<string | null>(null)
  const [isSwitching, setSwitching] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of any of these outdates `pendingRef`.
  useEffect(() => setPendingRef(null), [agent?.modelRef, sessionKey, sessionModel])

  const current = pendingRef ?? sessionModel ?? defaultRef
  const chosen = findModelChoice(choices, current)

  const choose = async (ref: string) => {
    if (!sessionKey || isSwitching || ref === chosen?.modelRef) return
    setSwitching(true)
    setPendingRef(ref)
    try {
      const isDefault = ref === defaultRef?.trim()
      await useChatStore.getState().setSessionModel(sessionKey, isDefault ? null : ref)
    } catch (error) {
      setPendingRef(pendingRef)
      toast.error(t("composer.modelSwitchFailed", { error: errorMessage(error) }))
    }
    setSwitching(false)
  }

  return { choices, chosen, label: chosen?.label ?? modelRefDisplayName(current), isSwitching, choose }
}
