export { startChannels, stopChannels } from "./follow-settings.ts"
export { reconnect } from "./reconnect.ts"
export { channelsStatus } from "./status.ts"
