import type {
  ChannelLoginChannel,
  HostEventArguments,
  HostEventChannel,
} from "../../../common/host-events.ts"
import type { BrowserWindow } from "../../../shell/types.ts"

/** The user would miss these if they came while the page still loads: they wait until it listens. */
const waitForPage: readonly string[] = ["navigate", "new-chat", "gateway:error", "key-ring"]

/** Sends an event to a window's page, if there is a window. */
export function sendToPage<Channel extends HostEventChannel | ChannelLoginChannel>(
  window: BrowserWindow | undefined,
  channel: Channel,
  ...payload: HostEventArguments<Channel>
): void {
  if (waitForPage.includes(channel)) window?.webContents.sendWhenHeard(channel, ...payload)
  else window?.webContents.send(channel, ...payload)
}
