import { onRunEvent } from "../agent/emit.ts"
import type { Feature } from "../features/feature.ts"
import { batchText } from "../protocol/batch-text.ts"
import { broadcastAgentEvents } from "./agent-events.ts"
import { broadcastChatEvents, pauseForChat } from "./chat-events.ts"

const pauseMs = 80

export const runListeners: Feature = {
  name: "run events",
  start: () => {
    onRunEvent(batchText(broadcastChatEvents, pauseForChat))
    onRunEvent(batchText(broadcastAgentEvents, () => pauseMs))
  },
}
