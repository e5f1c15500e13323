import { toGatewayChannelId } from "../../../common/channel-types.ts"
import {
  type RefreshableGateway,
  scheduleGatewayRefresh,
} from "../../providers/gateway-files/gateway-refresh.ts"
import { findMessenger } from "./messengers/index.ts"

/** Milliseconds. Several changes within this time are applied together (a debounce). */
const delayMs = 150

/** Makes a running gateway apply a change of a channel's settings. A restart is deferred while an agent works. */
export function scheduleChannelApply(gateway: RefreshableGateway, channelType: string): void {
  const { id, reloads } = findMessenger(toGatewayChannelId(channelType))
  const mode = reloads ? "reload" : "restart"
  const message = `[channels] Scheduling Gateway ${mode} after a change of ${id}`
  scheduleGatewayRefresh(gateway, message, { onlyIfRunning: true, mode, delayMs })
}

/** Makes a running gateway apply that a whole channel was removed, or switched on or off. */
export function scheduleChannelRestart(gateway: RefreshableGateway): void {
  const message = "[channels] Scheduling Gateway restart after a change of the channels"
  scheduleGatewayRefresh(gateway, message, { onlyIfRunning: true, mode: "restart" })
}
