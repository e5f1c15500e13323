import { toGatewayChannelId } from "../../../common/channel-types.ts"
import {
  type RefreshableGateway,
  scheduleGatewayRefresh,
} from "../../providers/gateway-files/gateway-refresh.ts"
import { findMessenger } from "./messengers/index.ts"

/** Several changes within this time are applied together. */
const delayMs = 150

/** Has a running gateway take over what was changed in a channel. While an agent works, a restart waits. */
export function scheduleChannelApply(gateway: RefreshableGateway, channelType: string): void {
  const { id, reloads } = findMessenger(toGatewayChannelId(channelType))
  const mode = reloads ? "reload" : "restart"
  const message = `[channels] Scheduling Gateway ${mode} after a change of ${id}`
  scheduleGatewayRefresh(gateway, message, { onlyIfRunning: true, mode, delayMs })
}

/** The same for a whole channel that comes or goes. */
export function scheduleChannelRestart(gateway: RefreshableGateway): void {
  const message = "[channels] Scheduling Gateway restart after a change of the channels"
  scheduleGatewayRefresh(gateway, message, { onlyIfRunning: true, mode: "restart" })
}
