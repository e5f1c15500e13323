import { type ChannelLoginStep, channelEventName } from "../../../common/channel-types.ts"
import type { ChannelLoginPayloads, HostEventChannel, HostEventPayload } from "../../../common/host-events.ts"
import { hostEventChannels } from "../../../common/ipc-channels.ts"
import { subscribeHostEvent } from "./subscribe-host-event.ts"

const { gateway, chat, oauth, updates, app } = hostEventChannels

/** Here, a channel is one of the IPC. In the names of events and in `channelType`, it is a messenger. */
const on =
  <Channel extends HostEventChannel>(channel: Channel) =>
  (callback: (payload: HostEventPayload<Channel>) => void) =>
    subscribeHostEvent(channel, callback)

const onLogin =
  <Step extends ChannelLoginStep>(step: Step) =>
  (channelType: string, callback: (payload: ChannelLoginPayloads[Step]) => void) =>
    subscribeHostEvent(channelEventName(channelType, step), payload =>
      callback(payload as ChannelLoginPayloads[Step]),
    )

/** Subscriptions to the events of the main process. Each method returns the function that unsubscribes. */
export const hostEvents = {
  onGatewayStatus: on(gateway.statusChanged),
  /** Has no subscriber so far, and the main process doesn't send it. */
  onGatewayMessage: on(gateway.message),
  onGatewayError: on(gateway.error),
  onGatewayNotification: on(gateway.notification),
  onGatewayHealth: on(gateway.healthChanged),
  onGatewayPresence: on(gateway.presenceChanged),
  onGatewayChatMessage: on(gateway.chatMessage),
  onGatewayChannelStatus: on(gateway.channelStatus),
  onGatewayExit: on(gateway.exit),
  onChatRuntimeEvent: on(chat.runtimeEvent),
  onCronResult: on(chat.cronResult),
  onChatAdmission: on(chat.admission),
  onAcpRunRecovery: on(chat.acpRunRecovery),
  onAcpSessionUpdate: on(chat.acpSessionUpdate),
  onAcpPermissionRequest: on(chat.acpPermissionRequest),
  onOAuthCode: on(oauth.code),
  onOAuthSuccess: on(oauth.success),
  onOAuthError: on(oauth.error),
  onChannelQr: onLogin("qr"),
  onChannelSuccess: onLogin("success"),
  onChannelError: onLogin("error"),
  onUpdateStatusChanged: on(updates.statusChanged),
  onUpdateAutoInstallCountdown: on(updates.autoInstallCountdown),
  onNavigate: on(app.navigate),
  onNewChat: on(app.newChat),
  onBrantlixCliInstalled: on(app.brantlixCliInstalled),
  onKeyRing: on(app.keyRing),
}
