import type { ChannelAccountsView } from "../channel-accounts.ts"

export interface DeliveryTarget {
  value: string
  label: string
  kind: string
}

export interface ChannelsActions {
  /** The mode "config" doesn't ask the gateway; `probe` has it ask the messengers themselves. */
  accounts(payload?: {
    mode?: "config" | "runtime"
    configOnly?: boolean
    probe?: boolean
  }): { success: true } & ChannelAccountsView
  /** To whom an account can write. */
  targets(payload: {
    channelType: string
    accountId?: string
  }): { success: true; targets: DeliveryTarget[] } | { success: false; error?: string }
  configured(): unknown
  formValues(payload: { channelType: string; accountId?: string }): unknown
  saveConfig(payload: unknown): unknown
  deleteConfig(payload: { channelType: string; accountId?: string }): unknown
  validateCredentials(payload: { channelType: string; config: unknown }): unknown
  bindingSave(payload: unknown): unknown
  bindingDelete(payload: unknown): unknown
  startLogin(payload: { channelType: string; [option: string]: unknown }): unknown
  cancelLogin(payload: { channelType: string; [option: string]: unknown }): unknown
}
