import { defaultAccountId, toGatewayChannelId } from "../../../../common/channel-types.ts"
import { fieldsOf, isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { readGatewayConfig } from "../../../gateway/config/gateway-config.ts"
import { textsIn } from "../messengers/form-fields.ts"
import { findMessenger } from "../messengers/index.ts"
import { moveFieldsToAccounts } from "./account-layout.ts"

export async function getChannelAccountConfig(
  channelType: string,
  accountId = defaultAccountId,
): Promise<JsonObject | undefined> {
  const { channels } = await readGatewayConfig()
  const channelId = toGatewayChannelId(channelType)
  const account = moveFieldsToAccounts(fieldsOf(fieldsOf(channels)[channelId]), findMessenger(channelId))[
    accountId
  ]
  return isPlainObject(account) ? account : undefined
}

/** Returns the values that an account's form shows, or undefined if there are none. */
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
