import type { ChannelAccountsView } from "../channel-accounts.ts"

export interface DeliveryTarget {
  value: string
  label: string
  kind: string
}

/** A check of credentials or of the stored configuration. */
export interface ChannelCheck {
  valid: boolean
  errors: string[]
  warnings: string[]
  /** What the messenger tells about the bot. */
  details?: {
    botUsername?: string
    botId?: string
    guildName?: string
    channelName?: string
  }
}

interface ChannelAccount {
  channelType: string
  accountId?: string
}

interface Done {
  success: true
}

/** Whatever fails is thrown, with a sentence for the user. */
export interface ChannelsActions {
  /** The types of all channels that are set up. */
  configured(): Done & { channels: string[] }
  /** The mode "config" doesn't ask the gateway; `probe` has it ask the messengers themselves. */
  accounts(payload?: {
    mode?: "config" | "runtime"
    configOnly?: boolean
    probe?: boolean
  }): Done & ChannelAccountsView
  /** To whom an account can write. */
  targets(
    payload: ChannelAccount & { query?: string },
  ): Done & { channelType: string; accountId?: string; targets: DeliveryTarget[] }
  /** What the form shows of a stored account, secrets included; without `values` nothing is stored. */
  formValues(payload: ChannelAccount): Done & { values?: Record<string, string> }
  /** Without an agent the account's binding stays as it is. */
  saveConfig(
    payload: ChannelAccount & { config?: Record<string, unknown>; agentId?: string },
  ): Done & { noChange?: true; warning?: string }
  /** Without an account the whole channel goes. */
  deleteConfig(payload: ChannelAccount): Done
  setDefaultAccount(payload: Required<ChannelAccount>): Done
  setEnabled(payload: { channelType: string; enabled: boolean }): Done
  /** Asks the messenger, where it can be asked. */
  validateCredentials(payload: { channelType: string; config?: Record<string, unknown> }): Done & ChannelCheck
  /** Checks what is stored. */
  validateConfig(payload: { channelType: string }): Done & ChannelCheck
  /** Which agent answers this account's messages. */
  bindingSave(payload: Required<ChannelAccount> & { agentId: string }): Done
  bindingDelete(payload: ChannelAccount): Done
  /** A login by QR code; the page follows it by events. */
  startLogin(payload: ChannelAccount & { agentId?: string }): Done
  cancelLogin(payload: ChannelAccount): Done
}
