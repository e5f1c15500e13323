import { toGatewayChannelId } from "../../../../common/channel-types.ts"
import { fieldsOf, type JsonObject } from "../../../../common/plain-object.ts"
import { logger } from "../../../core/logger.ts"
import { withConfigLock } from "../../../gateway/config/config-lock.ts"
import { updateGatewayConfig } from "../../../gateway/config/gateway-config.ts"
import { bindingsOf, setBinding } from "../../agents/bindings.ts"
import { findMessenger } from "../messengers/index.ts"
import { editChannel, removeChannel } from "./edit-channel.ts"

/**
 * Deletes a channel and the files of its logins, by which alone it would still count as configured. The files are
 * removed last, since a corrupt configuration makes the first step fail: then nothing changes.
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

/**
 * Deletes the accounts that were created for a deleted agent. `owned` lists the accounts in which it answered, each as
 * "channel:account".
 */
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
    // A channel without accounts can still have entries elsewhere in the configuration.
    if (Object.keys(accounts).length && !Object.hasOwn(accounts, accountId)) return false
    delete accounts[accountId]
  })
  return isBound || isKnown
}
