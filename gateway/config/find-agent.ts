import { type Config, currentConfig } from "./config.ts"

/** Finds an agent in the settings, where users may write its id in capitals. Session keys have it in lower case. */
export const findAgent = (agentId: string, { agents }: Config = currentConfig()) =>
  agents?.list?.find(({ id }) => id.toLowerCase() === agentId.toLowerCase())
