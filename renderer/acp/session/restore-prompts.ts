import { setTimeline } from "./attachments.ts"
import { changePrompt, promptsOf } from "./kept-prompts.ts"
import { showPrompt } from "./prompt-echo.ts"
import { getSession } from "./state.ts"
import type { KeptPrompt } from "./types.ts"
import { endUnsentNotice } from "./unsent-notice.ts"
import { hideWithdrawn } from "./withdrawn-prompts.ts"

/**
 * Brings a session's prompts in line with what the host has loaded of it. Those that the agent never got are shown again:
 * one that is still to be sent, the others for the user to repeat. What became of the rest stands in the transcript.
 */
export function restorePrompts(sessionKey: string): void {
  for (const prompt of promptsOf(sessionKey)) {
    const { messageId, stage, error, isFromTranscript } = prompt
    const isShown = getSession().timeline.segmentCounts.has(messageId)
    endUnsentNotice(messageId)
    if (stage === "withdrawn") setTimeline(hideWithdrawn(getSession().timeline, messageId))
    else if (isOfThisLoad(prompt)) {
      if (!isShown && stage !== "returned" && !isFromTranscript) showAgain(prompt)
    } else if (isShown) changePrompt(messageId, { stage: "unclear", run: undefined })
    else if (stage !== "returned") {
      showAgain({ ...prompt, stage: "failed" })
      changePrompt(messageId, {
        stage: "failed",
        // Coming back to this load, its copy on the page is no sign that the agent has it.
        generation: getSession().generation,
        error: error || "chat:acp.promptRetryFailed",
        run: undefined,
      })
    }
  }
}

function isOfThisLoad({ stage, generation, run }: KeptPrompt): boolean {
  if (generation === getSession().generation || (stage === "waiting" && generation === undefined)) return true
  // A run that waits for the user to confirm it can still end.
  return stage === "sent" && run?.state === "blocked"
}

function showAgain(prompt: KeptPrompt): void {
  setTimeline(showPrompt(getSession().timeline, prompt, { queued: prompt.stage === "waiting" }))
}
