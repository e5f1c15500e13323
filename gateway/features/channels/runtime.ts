export { startChannels, stopChannels } from "./follow-settings.ts"
export { connectAgain } from "./reconnect.ts"
export { channelsStatus } from "./status.ts"
