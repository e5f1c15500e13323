import { toGatewayChannelId } from "../../../common/channel-types.ts"
import { installPackagedChannelPlugin } from "../../gateway/plugins/install/installers.ts"

/**
 * Installs the plug-in that a channel needs. To be called before the configuration is changed, which names the
 * installed plug-in.
 */
export function ensureChannelPlugin(channelType: string): void {
  const result = installPackagedChannelPlugin(toGatewayChannelId(channelType))
  if (!result.installed) throw new Error(result.warning || `${channelType} plugin install failed`)
}
