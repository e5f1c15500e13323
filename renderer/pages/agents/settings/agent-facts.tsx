import { ChevronRight } from "lucide-react"
import { useTranslation } from "react-i18next"
import type { AgentRecord } from "../../../../common/host/agents.ts"
import { useAgentsStore } from "../../../core/stores/agents.ts"
import { useModelName } from "../model/use-model-name.ts"

/** Shows the agent's id and its model. A click on the model opens the dialog that changes it. */
export function AgentFacts({ agent, onModel }: { agent: AgentRecord; onModel: () => void }) {
  const { t } = useTranslation("agents", { keyPrefix: "settingsDialog" })
  const defaultModelRef = useAgentsStore(store => store.defaultModelRef)
  const { model, suffix } = useModelName(agent)
  return (
    <div className="divide-y divide-line rounded-xl border border-line">
      <div className="flex h-[44px] items-center justify-between gap-4 px-3.5">
        <span className="shrink-0 font-medium">{t("agentIdLabel")}</span>
        <span title={agent.id} className="mr-[19px] truncate text-[13px] text-muted select-text">
          {agent.id}
        </span>
      </div>
      <button
        type="button"
        data-testid="agent-model-button"
        onClick={onModel}
        className="flex min-h-[58px] w-full items-center gap-[8px] rounded-b-xl px-3.5 py-2 text-left transition-colors hover:bg-hover active:bg-press"
      >
        <span className="flex-1 font-medium">{t("modelLabel")}</span>
        <span className="min-w-0 text-right">
          <span className="block truncate">{model + suffix}</span>
          <span className="block truncate text-[13px] text-muted">
            {agent.modelRef || defaultModelRef || "-"}
          </span>
        </span>
        <ChevronRight size={15} aria-hidden className="-mr-[4px] shrink-0 text-faint" />
      </button>
    </div>
  )
}
