import i18next from "i18next"
import type { ChannelAccountView, ChannelView } from "../../../common/channel-accounts.ts"
import { getChannelDisplayName } from "../channels/names.ts"

/** What the page needs to know of a channel. */
export interface ChannelGroup extends Pick<ChannelView, "channelType"> {
  accounts: Pick<ChannelAccountView, "accountId" | "name" | "agentId" | "lastError">[]
}

interface BoundAccount {
  key: string
  channelType: string
  channelName: string
  /** The account's name, as far as it has one. */
  label: string
  /** Tells it from others of the same name. */
  id: string
  lastError?: string
}

/** The accounts through which an agent can be reached. */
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
