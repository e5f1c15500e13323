import { useState } from "react"
import { useTranslation } from "react-i18next"
import type { AgentRecord } from "../../../../common/host/agents.ts"
import { Dialog } from "../../../ui/dialog.tsx"
import { useUnsavedChanges } from "../../../ui/use-unsaved-changes.tsx"
import type { ChannelGroup } from "../bound-accounts.ts"
import { ModelDialog } from "../model/model-dialog.tsx"
import { AgentChannels } from "./agent-channels.tsx"
import { AgentFacts } from "./agent-facts.tsx"
import { AgentNameField } from "./agent-name-field.tsx"
import { useAgentName } from "./use-agent-name.ts"

interface AgentSettingsDialogProps {
  /** Undefined while the dialog is closed. */
  agent: AgentRecord | undefined
  groups: ChannelGroup[]
  onClose: () => void
}

export function AgentSettingsDialog({ agent, groups, onClose }: AgentSettingsDialogProps) {
  const { t } = useTranslation("agents", { keyPrefix: "settingsDialog" })
  const name = useAgentName(agent)
  const [isChoosingModel, setChoosingModel] = useState(false)
  const [leave, confirmDialog] = useUnsavedChanges(name.hasUnsavedChanges, onClose)
  return (
    <>
      <Dialog
        open={agent !== undefined}
        onClose={leave}
        title={t("title", { name: agent?.name })}
        description={<span className="block text-balance">{t("description")}</span>}
      >
        {agent && (
          <div className="flex flex-col gap-5 pb-2">
            <AgentNameField name={name} readOnly={agent.isDefault} />
            <AgentFacts agent={agent} onModel={() => setChoosingModel(true)} />
            <AgentChannels agent={agent} groups={groups} />
          </div>
        )}
      </Dialog>
      <ModelDialog
        agent={agent}
        open={isChoosingModel && agent !== undefined}
        onClose={() => setChoosingModel(false)}
      />
      {confirmDialog}
    </>
  )
}
