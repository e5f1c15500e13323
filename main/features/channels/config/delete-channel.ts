import { toGatewayChannelId } from "../../../../common/channel-types.ts"
import { logger } from "../../../core/logger.ts"
import { fieldsOf, type JsonObject } from "../../../core/plain-object.ts"
import { withConfigLock } from "../../../gateway/config/config-lock.ts"
import { updateGatewayConfig } from "../../../gateway/config/gateway-config.ts"
import { bindingsOf, setBinding } from "../../agents/bindings.ts"
import { findMessenger } from "../messengers/index.ts"
import { editChannel, removeChannel } from "./edit-channel.ts"

/**
 * What was deleted must not come back, so the files of its login go too: a channel counts as configured by them. They
 * go last, since a damaged configuration keeps everything as it is.
 */

export async function deleteChannelConfig(channelType: string): Promise<void> {
  const channelId = toGatewayChannelId(channelType)
  await withConfigLock(async () => {
    await updateGatewayConfig(config => removeChannel(config, channelId))
    await findMessenger(channelId).removeLogins?.()
  })
  logger.info("Deleted channel config", { channelType })
}

export async function deleteChannelAccountConfig(channelType: string, accountId: string): Promise<void> {
  await deleteAccounts(accountId, () => [toGatewayChannelId(channelType)])
  logger.info("Deleted channel account config", { channelType, accountId })
}

/** Of a deleted agent, out of the accounts that it answered in ("channel:account") those that were made for it. */
export async function deleteChannelAccountsOfAgent(
  agentId: string,
  accountId: string,
  owned: readonly string[],
): Promise<void> {
  const listChannels = ({ channels }: JsonObject) =>
    Object.keys(fieldsOf(channels)).filter(id => owned.includes(`${id}:${accountId}`))
  const channelIds = await deleteAccounts(accountId, listChannels)
  if (!channelIds.length) return
  logger.info("Deleted all channel accounts for agent", { agentId, accountId })
}

function deleteAccounts(
  accountId: string,
  listChannels: (config: JsonObject) => string[],
): Promise<string[]> {
  return withConfigLock(async () => {
    let channelIds: string[] = []
    await updateGatewayConfig(config => {
      channelIds = listChannels(config)
      return channelIds.filter(id => deleteAccount(config, id, accountId)).length > 0
    })
    for (const id of channelIds) await findMessenger(id).removeLogins?.(accountId)
    return channelIds
  })
}

function deleteAccount(config: JsonObject, channelId: string, accountId: string): boolean {
  const isBound = bindingsOf(config, channelId).accounts.has(accountId)
  if (isBound) setBinding(config, channelId, accountId)
  const isKnown = editChannel(config, channelId, accounts => {
    // Of a channel without any, something may still stand elsewhere.
    if (Object.keys(accounts).length && !Object.hasOwn(accounts, accountId)) return false
    delete accounts[accountId]
  })
  return isBound || isKnown
}
