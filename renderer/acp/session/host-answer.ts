import type { AcpFailure } from "../../../common/host/chat.ts"
import { applyWaitingEvents } from "./event-queue.ts"
import { promptsSaved } from "./kept-prompts.ts"

/**
 * Asks the host, and waits for its answer. A failure always has a text. What the host sent before the answer is applied
 * first: the last words of a reply arrive just ahead of it.
 */
export async function hostAnswer<Answer extends { success: true } | AcpFailure>(
  ask: () => Promise<Answer>,
  fallback: string,
): Promise<Answer | AcpFailure> {
  // If all ends now, the next page must not find a prompt in the composer and in the chat. Everything else waits with it,
  // so that nothing overtakes it.
  await promptsSaved
  const answer = await ask().catch(
    (error: unknown): AcpFailure => ({ success: false, error: exceptionText(error) }),
  )
  applyWaitingEvents()
  return answer.success || answer.error ? answer : { ...answer, error: fallback }
}

function exceptionText(error: unknown): string {
  if (error instanceof Error) return error.message
  return typeof error === "string" ? error : ""
}
