import { toGatewayChannelId } from "../../../common/channel-types.ts"
import { installPackagedChannelPlugin } from "../../gateway/plugins/install/installers.ts"

/** Installs the plug-in that a channel needs. Comes before the configuration, which names what is installed. */
export function ensureChannelPlugin(channelType: string): void {
  const result = installPackagedChannelPlugin(toGatewayChannelId(channelType))
  if (!result.installed) throw new Error(result.warning || `${channelType} plugin install failed`)
}
