export { startChannels, stopChannels } from "./follow-settings.ts"
export { reconnect as connectAgain } from "./reconnect.ts"
export { channelsStatus } from "./status.ts"
