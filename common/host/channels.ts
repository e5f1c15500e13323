import type { ChannelAccountsView } from "../channel-accounts.ts"

export interface DeliveryTarget {
  value: string
  label: string
  kind: string
}

/** The result of checking credentials or the stored configuration. */
export interface ChannelCheck {
  valid: boolean
  errors: string[]
  warnings: string[]
  /** The bot, as the messenger describes it. */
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

/** Actions for messaging channels. They reject with a message for the user. */
export interface ChannelsActions {
  /** Returns the types of all channels that are configured. */
  configured(): Done & { channels: string[] }
  /**
   * The mode "config" sends no request to the gateway. `probe` makes the gateway check its connections to the
   * messengers.
   */
  accounts(payload?: {
    mode?: "config" | "runtime"
    configOnly?: boolean
    probe?: boolean
  }): Done & ChannelAccountsView
  /** Returns the recipients that an account can write to. */
  targets(
    payload: ChannelAccount & { query?: string },
  ): Done & { channelType: string; accountId?: string; targets: DeliveryTarget[] }
  /** Returns the values of an account's form, including its secrets. `values` is undefined if nothing is stored. */
  formValues(payload: ChannelAccount): Done & { values?: Record<string, string> }
  /** Without `agentId`, an existing account keeps its agent. */
  saveConfig(
    payload: ChannelAccount & { config?: Record<string, unknown>; agentId?: string },
  ): Done & { noChange?: true; warning?: string }
  /** Without `accountId`, deletes the whole channel. */
  deleteConfig(payload: ChannelAccount): Done
  setDefaultAccount(payload: Required<ChannelAccount>): Done
  setEnabled(payload: { channelType: string; enabled: boolean }): Done
  /** Checks the form's values with the messenger's service, if the messenger has a way to do that. */
  validateCredentials(payload: { channelType: string; config?: Record<string, unknown> }): Done & ChannelCheck
  /** Checks the stored configuration. */
  validateConfig(payload: { channelType: string }): Done & ChannelCheck
  /** Sets the agent that answers in an account. */
  bindingSave(payload: Required<ChannelAccount> & { agentId: string }): Done
  bindingDelete(payload: ChannelAccount): Done
  /** Starts a login by QR code. Its progress is reported by the events of `ChannelLoginPayloads`. */
  startLogin(payload: ChannelAccount & { agentId?: string }): Done
  cancelLogin(payload: ChannelAccount): Done
}
