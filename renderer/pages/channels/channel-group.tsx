import { Plus, Trash2 } from "lucide-react"
import { useId } from "react"
import { useTranslation } from "react-i18next"
import type { ChannelAccountView, ChannelView } from "../../../common/channel-accounts.ts"
import { Button } from "../../ui/button.tsx"
import { IconButton } from "../../ui/icon-button.tsx"
import { isKnownChannel } from "./catalog.ts"
import { ChannelAccountRow } from "./channel-account-row.tsx"
import { ChannelIcon } from "./channel-icon.tsx"
import { getChannelDisplayName } from "./channel-names.ts"
import { ConnectionState } from "./connection-state.tsx"
import { useShownConnection } from "./view/connection.ts"

interface ChannelGroupProps {
  channel: ChannelView
  onAdd: () => void
  onEdit: (account: ChannelAccountView) => void
  /** Deletes one account, or without one the whole channel. */
  onDelete: (account?: ChannelAccountView) => void
}

export const groupIdOf = (channelType: string) => `channel-${channelType}`

/** A messenger that is set up, with its accounts. */
export function ChannelGroup({ channel, onAdd, onEdit, onDelete }: ChannelGroupProps) {
  const { t } = useTranslation("channels")
  const { channelType, accounts } = channel
  const connection = useShownConnection(channel)
  // The configuration can contain messengers for which there is no form here.
  const isEditable = isKnownChannel(channelType)
  const nameId = useId()
  return (
    <article
      id={groupIdOf(channelType)}
      aria-labelledby={nameId}
      className="divide-y divide-line rounded-xl border border-line bg-surface"
    >
      <div className="flex items-center gap-[8px] py-[7px] pr-[10px] pl-[14px]">
        <span className="flex w-[22px] shrink-0 justify-center text-muted">
          <ChannelIcon channelType={channelType} size={22} />
        </span>
        <div className="ml-[4px] flex min-w-0 flex-1 items-baseline gap-[8px]">
          <h3 id={nameId} className="font-medium">
            {getChannelDisplayName(channelType)}
          </h3>
          <span className="truncate font-mono text-[12px] text-faint">{channelType}</span>
        </div>
        <ConnectionState state={connection} />
        {isEditable && (
          <Button variant="outline" size="sm" onClick={onAdd}>
            <Plus size={14} aria-hidden />
            {t("account.add")}
          </Button>
        )}
        <IconButton icon={Trash2} label={t("account.deleteChannel")} onClick={() => onDelete()} />
      </div>
      <ul className="divide-y divide-line">
        {accounts.map(account => (
          <ChannelAccountRow
            key={account.accountId}
            channelType={channelType}
            account={account}
            onEdit={isEditable ? () => onEdit(account) : undefined}
            onDelete={() => onDelete(account)}
          />
        ))}
      </ul>
    </article>
  )
}
