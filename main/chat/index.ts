import type { Feature } from "../feature.ts"
import { createChatParts } from "./chat-parts.ts"
import { createChatHostService } from "./chat-service.ts"
import { createFilesHostService } from "./files/files-service.ts"
import { registerLegacyFileChannels } from "./files/legacy-file-channels.ts"
import { createSessionsHostService } from "./sessions/sessions-service.ts"

/** Chats with their files, and the agent's process. */
export const chat: Feature = {
  name: "chat",
  host(parts) {
    parts.chat = createChatParts(parts.gatewayManager)
    registerLegacyFileChannels()
    return {
      chat: createChatHostService(parts),
      files: createFilesHostService(parts),
      sessions: createSessionsHostService(),
    }
  },
  stop: ({ chat }) => chat?.runtime.close(),
  forceStop: ({ chat }) => chat?.runtime.kill(),
}
