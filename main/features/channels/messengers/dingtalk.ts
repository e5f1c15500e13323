import { allowFromConverter } from "./form-fields.ts"
import type { Messenger } from "./messenger.ts"

export const dingtalk: Messenger = {
  id: "dingtalk",
  credential: { key: "clientId", secret: "clientSecret" },
  pluginEntry: "nothing",
  ...allowFromConverter,
  // Drops three fields that the form had in older versions.
  toAccount: ({ robotCode, corpId, agentId, ...form }, stored) => allowFromConverter.toAccount(form, stored),
  tidy: channel => void delete channel.defaultAccount,
}
