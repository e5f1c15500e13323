import { Trash2 } from "lucide-react"
import { useId } from "react"
import { useTranslation } from "react-i18next"
import type { ChannelAccountView } from "../../../common/channel-accounts.ts"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { Button } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import { IconButton } from "../../ui/icon-button.tsx"
import { Select } from "../../ui/select.tsx"
import { getAccountDisplayName } from "./channel-names.ts"
import { reasonText, waitsForAgents } from "./reason-text.ts"
import { useBinding } from "./use-binding.ts"
import { useIsConnecting } from "./view/connection.ts"

interface ChannelAccountRowProps {
  channelType: string
  account: ChannelAccountView
  onEdit?: () => void
  onDelete: () => void
}

export function ChannelAccountRow({ channelType, account, onEdit, onDelete }: ChannelAccountRowProps) {
  const { t } = useTranslation("channels")
  const agents = useAgentsStore(store => store.agents)
  const [agentId, bind] = useBinding(channelType, account)
  const { lastError, status, statusReason } = account
  const isConnecting = useIsConnecting()
  const isDegraded = status === "degraded" && !isConnecting
  const labelId = useId()
  // False if the agent was deleted. An empty list means that the agents haven't loaded yet.
  const agentExists = agents.length === 0 || agents.some(({ id }) => id === agentId)
  return (
    <li className="flex flex-wrap items-center justify-end gap-x-[8px] gap-y-[4px] py-[7px] pr-[10px] pl-[48px]">
      <div className="min-w-0 flex-[1_1_240px]">
        <div className="truncate">{getAccountDisplayName(account)}</div>
        {lastError ? (
          <div
            className={cx(
              "text-[13px] text-pretty wrap-anywhere",
              waitsForAgents(lastError) ? "text-muted" : "text-danger",
            )}
          >
            {reasonText(lastError)}
          </div>
        ) : (
          isDegraded &&
          statusReason && (
            <div className="text-[13px] text-pretty text-muted">{t(`health.reasons.${statusReason}`)}</div>
          )
        )}
      </div>
      <div className="flex items-center gap-[8px]">
        <span id={labelId} className="text-[13px] text-muted">
          {t("account.bindAgentLabel")}
        </span>
        <Select
          aria-labelledby={labelId}
          className="w-[160px]!"
          options={[
            { value: "", label: t("account.unassigned") },
            ...agents.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          value={agentExists ? agentId : ""}
          onChange={bind}
        />
        {onEdit && (
          <Button variant="ghost" size="sm" onClick={onEdit}>
            {t("account.edit")}
          </Button>
        )}
        <IconButton icon={Trash2} label={t("account.delete")} onClick={onDelete} />
      </div>
    </li>
  )
}
