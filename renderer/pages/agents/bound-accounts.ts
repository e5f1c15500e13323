import i18next from "i18next"
import type { ChannelAccountView, ChannelView } from "../../../common/channel-accounts.ts"
import { getChannelDisplayName } from "../channels/channel-names.ts"

export interface ChannelGroup extends Pick<ChannelView, "channelType"> {
  accounts: Pick<ChannelAccountView, "accountId" | "name" | "agentId" | "lastError">[]
}

interface BoundAccount {
  key: string
  channelType: string
  channelName: string
  /** The account's name, or its id if it has none. For the default account, a translated text. */
  label: string
  /** Shown beside the label, since several accounts can have the same name. For the default account, the same text. */
  id: string
  lastError?: string
}

/** Returns the accounts through which an agent can be reached. */
export function boundAccounts(groups: readonly ChannelGroup[], agentId: string): BoundAccount[] {
  const mainAccount = i18next.t("agents:settingsDialog.mainAccount")
  return groups.flatMap(({ channelType, accounts }) =>
    accounts
      .filter(account => account.agentId === agentId)
      .map(({ accountId, name, lastError }) => ({
        key: `${channelType}-${accountId}`,
        channelType,
        channelName: getChannelDisplayName(channelType),
        label: accountId === "default" ? mainAccount : name || accountId,
        id: accountId === "default" ? mainAccount : accountId,
        lastError,
      })),
  )
}
