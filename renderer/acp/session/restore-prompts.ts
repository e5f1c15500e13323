import { setTimeline } from "./attachments.ts"
import { changePrompt, promptsOf } from "./prompt-outbox.ts"
import { getSession } from "./session-store.ts"
import { showPrompt } from "./show-prompt.ts"
import type { OutboxPrompt } from "./types.ts"
import { dismissUnsentToast } from "./unsent-toast.ts"
import { hideWithdrawn } from "./withdrawn-prompts.ts"

/**
 * Reconciles a session's prompts with what the host has loaded. Prompts that never reached the agent are shown again:
 * one as queued, the others as failed. The transcript tells what became of the rest.
 */
export function restorePrompts(sessionKey: string): void {
  for (const prompt of promptsOf(sessionKey)) {
    const { messageId, stage, error, isFromTranscript } = prompt
    const isShown = getSession().timeline.segmentCounts.has(messageId)
    dismissUnsentToast(messageId)
    if (stage === "withdrawn") setTimeline(hideWithdrawn(getSession().timeline, messageId))
    else if (isOfThisLoad(prompt)) {
      if (!isShown && stage !== "returned" && !isFromTranscript) showAgain(prompt)
    } else if (isShown) changePrompt(messageId, { stage: "unclear", run: undefined })
    else if (stage !== "returned") {
      showAgain({ ...prompt, stage: "failed" })
      changePrompt(messageId, {
        stage: "failed",
        // Otherwise the copy just added would prove that the agent has the prompt, if this load is shown again.
        generation: getSession().generation,
        error: error || "chat:acp.promptRetryFailed",
        run: undefined,
      })
    }
  }
}

function isOfThisLoad({ stage, generation, run }: OutboxPrompt): boolean {
  if (generation === getSession().generation || (stage === "waiting" && generation === undefined)) return true
  // A blocked run is followed across loads: it can still end, or be confirmed by the user.
  return stage === "sent" && run?.state === "blocked"
}

function showAgain(prompt: OutboxPrompt): void {
  setTimeline(showPrompt(getSession().timeline, prompt, { queued: prompt.stage === "waiting" }))
}
