import type {
  ChannelLoginChannel,
  HostEventArguments,
  HostEventChannel,
} from "../../../common/host-events.ts"
import type { BrowserWindow } from "../../../shell/types.ts"

/** These events are queued until the page listens: the user would miss them if they were sent while it loads. */
const queuedChannels: readonly string[] = ["navigate", "new-chat", "gateway:error", "key-ring"]

/** Sends an event to a window's page. Does nothing without a window. `forwardToRenderer` sends to the main window's. */
export function sendToPage<Channel extends HostEventChannel | ChannelLoginChannel>(
  window: BrowserWindow | undefined,
  channel: Channel,
  ...payload: HostEventArguments<Channel>
): void {
  if (queuedChannels.includes(channel)) window?.webContents.sendWhenHeard(channel, ...payload)
  else window?.webContents.send(channel, ...payload)
}
