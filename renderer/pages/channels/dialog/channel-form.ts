import type { ChannelType } from "../catalog.ts"

/** By `key` of the `ChannelConfigField`. */
export type ConfigValues = Record<string, string>

/** What a dialog starts with: an account to change, or a new one. */
export interface ChannelForm {
  channelType: ChannelType
  /** The agent that is to answer the account. If undefined, an existing account keeps its agent. */
  agentId?: string
  accountId?: string
  allowEditAccountId?: boolean
  existingAccountIds?: readonly string[]
  /** The stored values. Undefined for a new account. */
  initialConfigValues?: ConfigValues
}

export interface FormDialogProps {
  open: boolean
  form: ChannelForm
  onClose: () => void
  onChannelSaved: (accountId?: string) => void
}
