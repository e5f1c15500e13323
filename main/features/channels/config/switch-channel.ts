import { isWeChatChannel, toGatewayChannelId } from "../../../../common/channel-types.ts"
import { fieldsOf } from "../../../../common/plain-object.ts"
import { logger } from "../../../core/logger.ts"
import { updateGatewayConfig } from "../../../gateway/config/gateway-config.ts"
import { setAt } from "../../../gateway/config/object-path.ts"
import { findMessenger } from "../messengers/index.ts"
import { editChannel } from "./edit-channel.ts"
import {
  allowBuiltInChannels,
  isSwitchedByPlugin,
  registerPlugin,
  unregisterPlugin,
} from "./plugin-registration.ts"

/** Sets the account that is used where none is named. */
export async function setChannelDefaultAccount(channelType: string, accountId: string): Promise<void> {
  const channelId = toGatewayChannelId(channelType)
  await updateGatewayConfig(config => {
    if (!fieldsOf(config.channels)[channelId]) throw new Error(`Channel "${channelId}" is not configured`)
    editChannel(config, channelId, (accounts, channel) => {
      if (!Object.hasOwn(accounts, accountId)) {
        throw new Error(`Account "${accountId}" is not configured for channel "${channelId}"`)
      }
      channel.defaultAccount = accountId
    })
  })
  logger.info("Set channel default account", { channelType, accountId })
}

export async function setChannelEnabled(channelType: string, enabled: boolean): Promise<void> {
  const channelId = toGatewayChannelId(channelType)
  const messenger = findMessenger(channelId)
  const section = isSwitchedByPlugin(messenger) ? "plugins.entries" : "channels"
  await updateGatewayConfig(config => {
    if (enabled) registerPlugin(config, messenger)
    else if (isWeChatChannel(channelId)) unregisterPlugin(config, channelId)
    setAt(config, `${section}.${channelId}.enabled`, enabled)
    allowBuiltInChannels(config)
  })
  logger.info(`Set channel ${channelId} enabled: ${enabled}`)
}
