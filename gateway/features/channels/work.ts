export { connectAgain } from "./connect-again.ts"
export { startChannels, stopChannels } from "./follow-settings.ts"
export { channelsStatus } from "./status.ts"
