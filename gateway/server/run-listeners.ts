import { onRunEvent } from "../agent/emit.ts"
import type { Feature } from "../features/feature.ts"
import { joinText } from "../protocol/join-text.ts"
import { broadcastAgentEvents } from "./agent-events.ts"
import { broadcastChatEvents } from "./chat-events.ts"

/** The chat events carry the whole text so far: sent for every piece they would cost the square of its length. */
const pauseMs = 80

export const runListeners: Feature = {
  name: "run events",
  start: () => {
    onRunEvent(joinText(broadcastChatEvents, pauseMs))
    onRunEvent(joinText(broadcastAgentEvents, pauseMs))
  },
}
