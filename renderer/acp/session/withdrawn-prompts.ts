import { changeTimeline } from "../timeline/draft.ts"
import type { AcpTimeline } from "../timeline/types.ts"
import { changeTimelineOf } from "./background.ts"
import { changePrompt } from "./kept-prompts.ts"
import { hasReply } from "./prompt-echo.ts"
import type { KeptPrompt } from "./types.ts"

/** Another one is sent in place of a prompt that went back to the composer, perhaps on an earlier page. */
export function withdrawPrompt({ sessionKey, messageId }: KeptPrompt, generation: number): void {
  // The transcript has it for ever, and so the page has to know of it for ever.
  changePrompt(messageId, { stage: "withdrawn", message: "", media: undefined, error: undefined })
  changeTimelineOf({ sessionKey, generation }, timeline => hideWithdrawn(timeline, messageId))
}

/** It stays in the timeline: the gateway counts it among the turns. One that was answered all the same is shown. */
export function hideWithdrawn(timeline: AcpTimeline, messageId: string): AcpTimeline {
  if (hasReply(timeline, messageId)) return timeline
  return changeTimeline(timeline, draft => {
    for (let index = 0; index < draft.segmentCount(messageId); index++) {
      const item = draft.item(`${messageId}:${index}`)
      if (item?.kind === "message-segment") draft.put({ ...item, withdrawn: true })
    }
  })
}
