import { fieldsOf, type JsonObject } from "../../../core/plain-object.ts"
import { listChannelAccounts } from "../../../gateway/config/channel-lists.ts"
import { withConfigLock } from "../../../gateway/config/config-lock.ts"
import { updateGatewayConfig } from "../../../gateway/config/gateway-config.ts"
import { removePluginRegistrations } from "../../../gateway/plugins/catalogue/registrations.ts"
import { removeWeChatFiles } from "../messengers/wechat-files.ts"

const wechat = "brantlix-weixin"

/**
 * Removes what WeChat's plug-in has left when there is no such channel any more. Fails with a damaged configuration:
 * nobody knows then whether there is one.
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

/** Also one that is switched off. */
function hasAccount({ channels }: JsonObject): boolean {
  const channel = { ...fieldsOf(fieldsOf(channels)[wechat]), enabled: true }
  return wechat in listChannelAccounts({ channels: { [wechat]: channel } })
}
