import { defaultAccountId } from "../../../../common/channel-types.ts"
import { fieldsOf, type JsonObject } from "../../../../common/plain-object.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { withoutCopiedFields } from "../config/account-layout.ts"

/**
 * Returns the settings that apply to one account: its own fields override those of the channel. In the older layout,
 * the channel's fields belong to the default account, and come first.
 */
export function getEffectiveChannelAccountConfig(
  config: JsonObject,
  channelId: string,
  accountId?: string,
): JsonObject {
  const { accounts, ...shared } = fieldsOf(fieldsOf(config.channels)[channelId])
  const mirrored = trimmedText(shared.defaultAccount) ?? defaultAccountId
  const wanted = accountId ?? mirrored
  const own = fieldsOf(fieldsOf(accounts)[wanted])
  const isOldLayout = wanted === defaultAccountId && mirrored === defaultAccountId
  return isOldLayout
    ? { ...own, ...shared }
    : { ...withoutCopiedFields(shared, fieldsOf(fieldsOf(accounts)[mirrored])), ...own }
}
