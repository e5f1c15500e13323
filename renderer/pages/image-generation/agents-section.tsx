/*
 * Renders a table with one row per agent: name and id on the left, the state of its key on the
 * right. The section keeps no state and shows the agents in the order it receives them; an empty
 * list leaves just the header row.
 */
import { useTranslation } from "react-i18next"
import type { ImageGenerationAgent } from "../../../common/host/media.ts"
import { Badge } from "../../ui/badge.tsx"
import { Section } from "../../ui/section.tsx"

/** Shows which agents have a key for the service. */
export function AgentsSection({ agents }: { agents: readonly ImageGenerationAgent[] }) {
  // Rows are keyed by the agent's id, so the ids have to be unique within the list.
  const { t } = useTranslation("dashboard", { keyPrefix: "imageGeneration" })
  return (
    <Section title={t("agentAuthTitle")}>
      <div>
        <p className="px-3.5 pt-2.5 text-pretty text-[13px] text-muted">{t("agentAuthDesc")}</p>
        <table data-testid="image-generation-agent-auth-table" className="mt-2 w-full table-fixed">
          <thead>
            <tr className="text-left text-[12px] text-muted">
              <th className="w-[49.3%] px-3.5 py-1.5 font-medium">{t("agentColumn")}</th>
              <th className="px-3.5 py-1.5 font-medium">{t("authColumn")}</th>
            </tr>
          </thead>
          <tbody>
            {agents.map(agent => (
              <AgentRow key={agent.id} agent={agent} />
            ))}
          </tbody>
        </table>
      </div>
    </Section>
  )
}

/**
 * The second cell has three cases that exclude each other. An agent without a provider gets a
 * dash, whatever `configured` says; with a provider, the cell holds plain text if the key is
 * configured and a badge in the danger tone if not.
 */
function AgentRow({ agent }: { agent: ImageGenerationAgent }) {
  const { t } = useTranslation("dashboard", { keyPrefix: "imageGeneration" })
  const { id, name, isDefault, provider, configured } = agent
  return (
    <tr data-testid={`image-generation-agent-row-${id}`} className="border-line border-t">
      <td className="px-3.5 py-1">
        <div className="flex items-center gap-2">
          <span className="truncate font-medium">{name}</span>
          {isDefault && <Badge>{t("defaultAgent")}</Badge>}
        </div>
        <div className="truncate text-[12px] text-muted">{id}</div>
      </td>
      <td className="px-3.5 py-1">
        {!provider && "—"}
        {provider && configured && t("authConfigured")}
        {provider && !configured && <Badge tone="danger">{t("authMissing")}</Badge>}
      </td>
    </tr>
  )
}
