import { fieldsOf, type JsonObject } from "../../../../common/plain-object.ts"
import { listChannelAccounts } from "../../../gateway/config/channel-lists.ts"
import { withConfigLock } from "../../../gateway/config/config-lock.ts"
import { updateGatewayConfig } from "../../../gateway/config/gateway-config.ts"
import { removePluginRegistrations } from "../../../gateway/plugins/catalog/registrations.ts"
import { removeWeChatFiles } from "../messengers/wechat-files.ts"

const wechat = "brantlix-weixin"

/**
 * Removes what WeChat's plug-in has left if the channel is no longer configured. Throws if the configuration is
 * corrupt: then it is unknown whether there is a channel.
 */
export function cleanupDanglingWeChatState(): Promise<void> {
  return withConfigLock(async () => {
    let isInUse = false
    await updateGatewayConfig(config => {
      isInUse = hasAccount(config)
      return !isInUse && removePluginRegistrations(config, [wechat])
    })
    if (!isInUse) await removeWeChatFiles()
  })
}

/** Whether WeChat has an account, even if the channel is disabled. */
function hasAccount({ channels }: JsonObject): boolean {
  const channel = { ...fieldsOf(fieldsOf(channels)[wechat]), enabled: true }
  return wechat in listChannelAccounts({ channels: { [wechat]: channel } })
}
