import type { AcpFailure } from "../../../common/host/chat.ts"
import { flushEvents } from "./event-queue.ts"
import { promptsSaved } from "./prompt-outbox.ts"

/**
 * Calls the host, and makes sure that a failure has a message. Applies pending events before it returns: the last words
 * of a reply arrive just ahead of the host's response.
 */
export async function callChatHost<Result extends { success: true } | AcpFailure>(
  call: () => Promise<Result>,
  fallback: string,
): Promise<Result | AcpFailure> {
  // After a crash, a prompt must not be both in the composer and in the chat, so it is saved before the host gets it.
  // Other calls wait as well, which keeps their order.
  await promptsSaved
  const response = await call().catch(
    (error: unknown): AcpFailure => ({ success: false, error: exceptionText(error) }),
  )
  flushEvents()
  return response.success || response.error ? response : { ...response, error: fallback }
}

function exceptionText(error: unknown): string {
  if (error instanceof Error) return error.message
  return typeof error === "string" ? error : ""
}
