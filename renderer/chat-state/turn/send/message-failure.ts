import type { ChatState } from "../../types.ts"
import { promptOfRun } from "../turn-messages.ts"
import type { OutboxMessage } from "./message-outbox.ts"

/** Returns why a sent message has no reply, or undefined while it can still get one. */
export function messageFailure(chat: ChatState, kept: OutboxMessage | undefined): string | undefined {
  if (!kept || kept.isSending || kept.isNote || isPending(chat, kept)) return undefined
  return kept.error ?? (kept.isStored ? "chat:acp.runCancelled" : "chat:acp.promptRetryFailed")
}

function isPending(
  { admissions, sending, activeRunId, messages }: ChatState,
  { message: { id }, isRefused }: OutboxMessage,
): boolean {
  const admission = isRefused ? undefined : admissions[id]
  // If the run has ended, the history is about to bring its outcome.
  if (admission && admission.reason !== "gateway_interrupted") return true
  return sending && activeRunId !== null && promptOfRun(messages, activeRunId)?.id === id
}
