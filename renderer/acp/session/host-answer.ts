import type { AcpFailure } from "../../../common/host/chat.ts"
import { applyWaitingEvents } from "./event-queue.ts"

/**
 * Waits for the host's answer. A failure always has a text. What the host sent before the answer is applied first:
 * the last words of a reply arrive just ahead of it.
 */
export async function hostAnswer<Answer extends { success: true } | AcpFailure>(
  call: Promise<Answer>,
  fallback: string,
): Promise<Answer | AcpFailure> {
  const answer = await call.catch(
    (error: unknown): AcpFailure => ({ success: false, error: exceptionText(error) }),
  )
  applyWaitingEvents()
  return answer.success || answer.error ? answer : { ...answer, error: fallback }
}

function exceptionText(error: unknown): string {
  if (error instanceof Error) return error.message
  return typeof error === "string" ? error : ""
}
