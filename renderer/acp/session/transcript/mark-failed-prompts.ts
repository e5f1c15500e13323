import {
  isReplyIncomplete,
  lastReplies,
  type StoredMessage,
} from "../../../chat-state/history/last-replies.ts"
import { forgetPrompt, keepPrompt, outbox, promptsOf } from "../prompt-outbox.ts"
import { getSession } from "../session-store.ts"
import { promptFromMessage, userMessages } from "../unknown-run.ts"

/**
 * Shows prompts as failed whose replies failed or were interrupted. The transcript knows of these even if nobody was
 * left to report them, such as after a crash. Drops the other `unclear` prompts: they have been answered, or can't be
 * retried.
 */
export function markFailedPrompts(sessionKey: string, messages: readonly unknown[]): void {
  if (messages.length === 0) return
  const replies = lastReplies(messages)
  const { sending, generation } = getSession()
  const segments = userMessages()
  for (const segment of segments) {
    const { messageId, parts } = segment
    const known = outbox.get(messageId)
    if (!replies.has(messageId) || (known && known.stage !== "unclear")) continue
    const isLast = segment === segments.at(-1)
    const error = isLast && sending ? undefined : failureOf(replies.get(messageId), known !== undefined)
    // Without the files, a prompt can't be retried. The gateway still has those of the last one.
    const hasFiles = isLast || known?.media || parts.every(({ kind }) => kind === "markdown")
    if (!error || !hasFiles) continue
    // A prompt of this page stays in storage: the transcript doesn't tell the next page that nobody is answering it.
    const prompt = known ?? promptFromMessage(sessionKey, segment, messageId)
    keepPrompt({ ...prompt, stage: "failed", generation, error, returnsToComposer: false })
  }
  for (const { messageId, stage } of promptsOf(sessionKey)) if (stage === "unclear") forgetPrompt(messageId)
}

/**
 * Returns why a prompt has no complete reply, or undefined if it may still get one. Only for this page's own prompts is
 * it certain that nobody is still answering them.
 */
function failureOf(reply: StoredMessage | undefined, isOwn: boolean): string | undefined {
  const { stopReason, errorMessage } = reply ?? {}
  if (stopReason === "error" && typeof errorMessage === "string") return errorMessage
  const isCut = isReplyIncomplete(reply) && (isOwn || stopReason === "aborted")
  return isCut ? "chat:acp.runCancelled" : undefined
}
