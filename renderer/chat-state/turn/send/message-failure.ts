import type { ChatState } from "../../types.ts"
import { questionOf } from "../turn-messages.ts"
import type { KeptMessage } from "./message-outbox.ts"

/** Why a message that was sent stands there without an answer. Nothing while it can still get one. */
export function messageFailure(chat: ChatState, kept: KeptMessage | undefined): string | undefined {
  if (!kept || kept.isOpen || kept.isNote || isAtWork(chat, kept)) return undefined
  return kept.error ?? (kept.isStored ? "chat:acp.runCancelled" : "chat:acp.promptRetryFailed")
}

function isAtWork(
  { admissions, sending, activeRunId, messages }: ChatState,
  { message: { id }, isRefused }: KeptMessage,
): boolean {
  const admission = isRefused ? undefined : admissions[id]
  // Of one that has ended the history is about to tell.
  if (admission && admission.reason !== "gateway_interrupted") return true
  return sending && activeRunId !== null && questionOf(messages, activeRunId)?.id === id
}
