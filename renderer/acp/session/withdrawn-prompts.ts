import { changeTimeline } from "../timeline/draft.ts"
import type { AcpTimeline } from "../timeline/types.ts"
import { changeTimelineOf } from "./background-sessions.ts"
import { changePrompt } from "./prompt-outbox.ts"
import { hasReply } from "./show-prompt.ts"
import type { OutboxPrompt } from "./types.ts"

/** Hides a prompt that went back to the composer, perhaps before a reload, when another one replaces it. */
export function withdrawPrompt({ sessionKey, messageId }: OutboxPrompt, generation: number): void {
  // The transcript keeps the prompt forever, so its id has to be stored forever as well.
  changePrompt(messageId, { stage: "withdrawn", message: "", media: undefined, error: undefined })
  changeTimelineOf({ sessionKey, generation }, timeline => hideWithdrawn(timeline, messageId))
}

/**
 * Hides a prompt without removing it, since the gateway counts it among the turns. If it was answered after all, it
 * stays visible.
 */
export function hideWithdrawn(timeline: AcpTimeline, messageId: string): AcpTimeline {
  if (hasReply(timeline, messageId)) return timeline
  return changeTimeline(timeline, draft => {
    for (let index = 0; index < draft.segmentCount(messageId); index++) {
      const item = draft.item(`${messageId}:${index}`)
      if (item?.kind === "message-segment") draft.put({ ...item, withdrawn: true })
    }
  })
}
