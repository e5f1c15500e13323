import type { ChannelType } from "../catalog.ts"

/** By the keys of the catalogue's fields. */
export type ConfigValues = Record<string, string>

/** What a dialog begins with: an account to change, or a new one. */
export interface ChannelForm {
  channelType: ChannelType
  /** Answers the account from now on. Without it that stays as it is. */
  agentId?: string
  accountId?: string
  allowEditAccountId?: boolean
  existingAccountIds?: readonly string[]
  /** What is stored. */
  initialConfigValues?: ConfigValues
}

export interface FormDialogProps {
  open: boolean
  form: ChannelForm
  onClose: () => void
  onChannelSaved: (accountId?: string) => void
}
