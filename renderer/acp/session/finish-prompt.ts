import type { AcpFailure } from "../../../common/host/chat.ts"
import { changeSession, changeTimelineOf, forgetBackground } from "./background-sessions.ts"
import { cancelOpenPermissions } from "./permission-items.ts"
import { changePrompt, forgetPrompt, returnedToComposer } from "./prompt-outbox.ts"
import { finishTiming } from "./runs.ts"
import { setSession } from "./session-store.ts"
import { hasReply, removePrompt } from "./show-prompt.ts"
import { supplementTurn } from "./transcript/supplement.ts"
import type { OutboxPrompt } from "./types.ts"

/** Ends the turn of a prompt: its reply is complete, and the host has responded. */
export function finishPrompt(prompt: OutboxPrompt): void {
  const { sessionKey, messageId, generation = -1, stage } = prompt
  finishTiming(prompt)
  // A prompt whose reply was stopped can be retried.
  if (stage !== "failed") forgetPrompt(messageId)
  const shownWhere = changeTimelineOf(prompt, cancelOpenPermissions)
  if (shownWhere === "shown") supplementTurn({ sessionKey, generation }, messageId)
  else forgetBackground(prompt)
}

/**
 * Ends the turn of a prompt with an error. Returns true if the prompt stays in the chat for a retry. Otherwise, the
 * composer takes it back.
 */
export function failPrompt(prompt: OutboxPrompt, { error: text, errorCode }: AcpFailure): boolean {
  const { sessionKey, messageId, generation = -1, returnsToComposer } = prompt
  const hasTimedOut = errorCode === "upstream_timeout"
  const error = hasTimedOut ? "chat:acp.upstreamTimeout" : text
  let stays = !returnsToComposer || hasTimedOut
  const shownWhere = changeSession(prompt, ({ timeline, turnTimingsByUserMessageId }) => {
    const { [messageId]: _timing, ...timings } = turnTimingsByUserMessageId
    stays ||= hasReply(timeline, messageId)
    return {
      timeline: cancelOpenPermissions(stays ? timeline : removePrompt(timeline, messageId)),
      turnTimingsByUserMessageId: timings,
    }
  })
  const outcome = stays ? { stage: "failed" as const } : returnedToComposer
  changePrompt(messageId, { ...outcome, error, run: undefined })
  if (shownWhere !== "shown") forgetBackground(prompt)
  else {
    setSession({ error })
    // The part of the reply that has arrived can name files, too.
    if (stays) supplementTurn({ sessionKey, generation }, messageId)
  }
  return stays
}
