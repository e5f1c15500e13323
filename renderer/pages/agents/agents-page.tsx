/*
 * Loads the agents, the channel groups and the providers when the page opens, and hosts the
 * dialogs for adding, configuring and deleting an agent. The cards only report clicks, and the
 * state here decides which dialog is open. The settings dialog gets its agent by id from the
 * current list, while the delete dialog gets the record that was clicked.
 */
import { Plus, RefreshCw } from "lucide-react"
import { useEffect, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import type { AgentRecord } from "../../../common/host/agents.ts"
import { Page } from "../../core/layout/page.tsx"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { useProvidersStore } from "../../core/stores/providers.ts"
import { Button } from "../../ui/button.tsx"
import { Callout } from "../../ui/callout.tsx"
import { IconButton } from "../../ui/icon-button.tsx"
import { AddAgentDialog } from "./add-agent-dialog.tsx"
import { AgentCard } from "./agent-card.tsx"
import { DeleteAgentDialog } from "./delete-agent-dialog.tsx"
import { AgentSettingsDialog } from "./settings/settings-dialog.tsx"
import { useChannelGroups } from "./use-channel-groups.ts"

/** Lists the agents, each with its model and its messenger accounts. */
export function AgentsPage() {
  const { t } = useTranslation("agents")
  const { agents, loading, error, fetchAgents } = useAgentsStore()
  const { groups, load: loadGroups } = useChannelGroups()
  // Becomes true when the first requests have settled. The page shows its loading state only until
  // then and only while the list is empty, so agents already in the store appear at once.
  const [hasLoaded, setLoaded] = useState(false)
  const [isAdding, setAdding] = useState(false)
  // `opening` is the dialog's key: each opening mounts a new dialog, which starts with the agent's current values.
  const [settings, setSettings] = useState({ opening: 0, agentId: "" })
  // Null means that the dialog is closed. The record itself is kept, so its name stays available
  // even after the agent has left the list.
  const [deleting, setDeleting] = useState<AgentRecord | null>(null)
  // Receives the focus after a deletion, since this button remains when the card is gone.
  const addButton = useRef<HTMLButtonElement>(null)

  useEffect(() => {
    // Takes just the function from the store, without subscribing, so changes to the providers
    // don't render this component again.
    const { refreshProviderSnapshot } = useProvidersStore.getState()
    // `allSettled` ends the loading state even if a request fails. Both dependencies must keep
    // their identity between renders, or the requests would start over.
    Promise.allSettled([fetchAgents(), loadGroups(), refreshProviderSnapshot()]).then(() => setLoaded(true))
  }, [fetchAgents, loadGroups])

  // Leaves out the providers, which this page requests only when it opens.
  const refresh = () => {
    fetchAgents()
    loadGroups()
  }

  // Opening the settings of agent `a` for the first time sets `opening` to 1 and the id to `a`.
  // Closing clears the id but keeps the 1, so the same dialog stays mounted and merely loses its
  // agent. The next opening uses the key 2 and mounts a new one.
  return (
    <>
      <Page
        data-testid="agents-page"
        isLoading={!hasLoaded && agents.length === 0}
        title={t("title")}
        subtitle={<span className="block text-balance">{t("subtitle")}</span>}
        action={
          <div className="flex items-center gap-1.5">
            <IconButton icon={RefreshCw} label={t("refresh")} busy={loading} onClick={refresh} />
            <Button ref={addButton} data-testid="agents-add-button" onClick={() => setAdding(true)}>
              <Plus size={15} aria-hidden />
              {t("addAgent")}
            </Button>
          </div>
        }
      >
        <div className="flex flex-col gap-[9px]">
          {error && <Callout tone="danger" title={error.replace(/^Error: /, "")} />}
          {agents.map(agent => (
            <AgentCard
              key={agent.id}
              agent={agent}
              groups={groups}
              onSettings={() => setSettings(({ opening }) => ({ opening: opening + 1, agentId: agent.id }))}
              onDelete={() => setDeleting(agent)}
            />
          ))}
        </div>
      </Page>
      <AddAgentDialog open={isAdding} onClose={() => setAdding(false)} />
      <AgentSettingsDialog
        key={settings.opening}
        agent={agents.find(({ id }) => id === settings.agentId)}
        groups={groups}
        onClose={() => setSettings({ ...settings, agentId: "" })}
      />
      <DeleteAgentDialog
        agent={deleting}
        onClose={() => setDeleting(null)}
        onDeleted={() => addButton.current?.focus()}
      />
    </>
  )
}
