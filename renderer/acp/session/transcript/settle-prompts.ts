import { isCutReply, lastReplies, type StoredMessage } from "../../../chat-state/history/last-replies.ts"
import { forgetPrompt, keepPrompt, keptPrompts, promptsOf } from "../kept-prompts.ts"
import { getSession } from "../state.ts"
import { promptOf, questions } from "../unknown-run.ts"

/**
 * The transcript knows which replies were cut off or failed, also when nobody was there any more to tell the page. Their
 * questions are shown as failed, to be asked again. All others are answered, and need not be kept any longer.
 */
export function settlePrompts(sessionKey: string, messages: readonly unknown[]): void {
  if (messages.length === 0) return
  const replies = lastReplies(messages)
  const { sending, generation } = getSession()
  const asked = questions()
  for (const question of asked) {
    const { messageId, parts } = question
    const known = keptPrompts.get(messageId)
    if (!replies.has(messageId) || (known && known.stage !== "unclear")) continue
    const isLast = question === asked.at(-1)
    const error = isLast && sending ? undefined : failureOf(replies.get(messageId), known !== undefined)
    // Of files that this page doesn't have, the gateway still has those of the last question.
    const hasFiles = isLast || known?.media || parts.every(({ kind }) => kind === "markdown")
    if (!error || !hasFiles) continue
    // One of this page's own stays kept: the transcript doesn't tell the next page that nobody is about to answer it.
    const prompt = known ?? promptOf(sessionKey, question, messageId)
    keepPrompt({ ...prompt, stage: "failed", generation, error, goesBack: false })
  }
  for (const { messageId, stage } of promptsOf(sessionKey)) if (stage === "unclear") forgetPrompt(messageId)
}

/** Only of this page's own prompts it is sure that nobody is about to answer them. */
function failureOf(reply: StoredMessage | undefined, isOwn: boolean): string | undefined {
  const { stopReason, errorMessage } = reply ?? {}
  if (stopReason === "error" && typeof errorMessage === "string") return errorMessage
  const isCut = isCutReply(reply) && (isOwn || stopReason === "aborted")
  return isCut ? "chat:acp.runCancelled" : undefined
}
