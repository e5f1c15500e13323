import { defaultAccountId, toGatewayChannelId } from "../../../../common/channel-types.ts"
import { fieldsOf, isPlainObject, type JsonObject } from "../../../core/plain-object.ts"
import { readGatewayConfig } from "../../../gateway/config/gateway-config.ts"
import { textsIn } from "../messengers/form-fields.ts"
import { findMessenger } from "../messengers/index.ts"
import { gatherAccounts } from "./account-layout.ts"

/** The stored account, when there is one. */
export async function getChannelAccountConfig(
  channelType: string,
  accountId = defaultAccountId,
): Promise<JsonObject | undefined> {
  const { channels } = await readGatewayConfig()
  const channelId = toGatewayChannelId(channelType)
  const account = gatherAccounts(fieldsOf(fieldsOf(channels)[channelId]), findMessenger(channelId))[accountId]
  return isPlainObject(account) ? account : undefined
}

/** What its form shows; nothing when there is nothing to show. */
export async function getChannelFormValues(
  channelType: string,
  accountId?: string,
): Promise<Record<string, string> | undefined> {
  const account = await getChannelAccountConfig(channelType, accountId)
  if (!account) return undefined
  const { toForm = textsIn } = findMessenger(toGatewayChannelId(channelType))
  const values = toForm(account)
  return Object.keys(values).length ? (values as Record<string, string>) : undefined
}
