import { hostEventChannels } from "../common/ipc-channels.ts"

const named = new Set<string>(Object.values(hostEventChannels).flatMap(group => Object.values(group)))
const channelLogin = /^channel:[a-z0-9_-]+-(?:qr|success|error)$/i

/** Whether the page may listen on this IPC channel: that of a host event, a messenger's login or an extension. */
export function isAllowedEventChannel(channel: string): boolean {
  return named.has(channel) || channelLogin.test(channel) || channel.startsWith("ext:")
}
