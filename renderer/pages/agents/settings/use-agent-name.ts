import { useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { AgentRecord } from "../../../../common/host/agents.ts"
import { errorMessage } from "../../../core/errors.ts"
import { useAgentsStore } from "../../../core/stores/agents.ts"

export type AgentName = ReturnType<typeof useAgentName>

/** The state of the name field. Until the user types, it follows the agent's name. */
export function useAgentName(agent: AgentRecord | undefined) {
  const { t } = useTranslation("agents", { keyPrefix: "toast" })
  const [typed, setTyped] = useState<string>()
  const [isSaving, setSaving] = useState(false)
  const text = typed ?? agent?.name ?? ""
  const trimmed = text.trim()
  const hasChanged = typed !== undefined && trimmed !== agent?.name

  const save = async () => {
    if (!agent || !trimmed || !hasChanged || isSaving) return
    setSaving(true)
    try {
      await useAgentsStore.getState().updateAgent(agent.id, trimmed)
      // Keeps what the user has typed during the request.
      setTyped(now => (now === typed ? undefined : now))
      toast.success(t("agentUpdated"))
    } catch (error) {
      toast.error(t("agentUpdateFailed", { error: errorMessage(error) }))
    }
    setSaving(false)
  }

  return {
    text,
    change: setTyped,
    canSave: Boolean(trimmed) && hasChanged,
    isSaving,
    save,
    hasUnsavedChanges: agent !== undefined && (isSaving || hasChanged),
  }
}
