import { fieldsOf, type JsonObject } from "../../../../common/plain-object.ts"
import { accountIdsIn, defaultAccountIn } from "../../../gateway/config/channel-lists.ts"
import { setAt, valueAt } from "../../../gateway/config/object-path.ts"
import { removeBindings } from "../../agents/bindings.ts"
import { findMessenger } from "../messengers/index.ts"
import { copyCredentials, moveFieldsToAccounts } from "./account-layout.ts"
import { allowBuiltInChannels, copyAccountsToPlugin, unregisterPlugin } from "./plugin-registration.ts"

/**
 * Changes the accounts of a channel in place, and updates what the configuration says about them elsewhere. A channel
 * without any accounts is removed. If `edit` returns false, nothing changes.
 */
export function editChannel(
  config: JsonObject,
  channelId: string,
  edit: (accounts: JsonObject, channel: JsonObject) => unknown,
): boolean {
  const messenger = findMessenger(channelId)
  const channel = structuredClone(fieldsOf(valueAt(config, `channels.${channelId}`)))
  if (edit(moveFieldsToAccounts(channel, messenger), channel) === false) return false
  if (accountIdsIn(channel).length) {
    channel.defaultAccount = defaultAccountIn(channel)
    messenger.tidy?.(channel)
    copyCredentials(channel, messenger)
    copyAccountsToPlugin(config, messenger, channel)
    setAt(config, `channels.${channelId}`, channel)
    allowBuiltInChannels(config)
  } else {
    removeChannel(config, channelId)
  }
  return true
}

/** Removes a channel, and what the configuration says about it elsewhere. */
export function removeChannel(config: JsonObject, channelId: string): void {
  delete fieldsOf(config.channels)[channelId]
  unregisterPlugin(config, channelId)
  removeBindings(config, channelId)
  allowBuiltInChannels(config)
}
