import { type Config, currentConfig } from "./config.ts"

/** An agent as the settings describe it. People write ids in capitals too; chats always name them in small letters. */
export const findAgent = (agentId: string, { agents }: Config = currentConfig()) =>
  agents?.list?.find(({ id }) => id.toLowerCase() === agentId.toLowerCase())
