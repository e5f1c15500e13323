/** Reads messages from disk, for when the gateway can't return them, or truncates them. */

import { isCronSessionKey } from "../../../../common/session-keys.ts"
import { withoutWorkingDirectory } from "../../../../common/user-turn-text.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { requireSuccess } from "../../../core/stores/require-success.ts"
import { contentBlocks } from "../../message-text/message-content.ts"
import { fetchCronSessionHistory } from "../../session-updates.ts"
import type { ChatMessage } from "../../types.ts"
import { historyPageSize } from "./load-rules.ts"

const readTimeoutMs = 4000

/** Returns an empty list if the messages can't be read. See `localHistoryFallback`. */
export async function fetchTranscriptHistory(
  sessionKey: string,
  limit = historyPageSize,
): Promise<ChatMessage[]> {
  try {
    return await readStoredMessages(sessionKey, limit)
  } catch (error) {
    console.warn("[chat.history] transcript fallback failed:", error)
    return []
  }
}

async function readStoredMessages(sessionKey: string, limit: number): Promise<ChatMessage[]> {
  const response = await hostApi.sessions.history({ sessionKey, limit })
  const { messages } = requireSuccess(response, "Transcript not found") as { messages?: unknown }
  if (!Array.isArray(messages)) throw new Error("Transcript not found")
  return (messages as ChatMessage[]).map(withoutWorkingDirectoryLine)
}

/** Some runs of a scheduled task have no transcript, only a line in the log of runs, which the host reads. */
async function readTaskHistory(sessionKey: string, limit: number): Promise<ChatMessage[]> {
  const messages = await readStoredMessages(sessionKey, limit).catch(() => [])
  return messages.length > 0 ? messages : fetchCronSessionHistory(sessionKey, limit)
}

/** Removes the working directory. The gateway writes it above each prompt, but leaves it out of its responses. */
function withoutWorkingDirectoryLine(message: ChatMessage): ChatMessage {
  const { role, content } = message
  if (role !== "user") return message
  if (typeof content === "string") return { ...message, content: withoutWorkingDirectory(content) }
  const blocks = contentBlocks(content).map(block =>
    typeof block.text === "string" ? { ...block, text: withoutWorkingDirectory(block.text) } : block,
  )
  return { ...message, content: blocks }
}

/**
 * Returns the messages of a chat or a scheduled task. Unlike `fetchTranscriptHistory`, rejects if they can't be read,
 * which isn't the same as an empty chat. No caller needs another timeout than the usual one so far.
 */
export async function localHistoryFallback(
  sessionKey: string,
  limit = historyPageSize,
  timeoutMs = readTimeoutMs,
): Promise<ChatMessage[]> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error(`Timed out after ${timeoutMs}ms`)), timeoutMs)
  })
  const read = isCronSessionKey(sessionKey)
    ? readTaskHistory(sessionKey, limit)
    : readStoredMessages(sessionKey, limit)
  try {
    return await Promise.race([read, timeout])
  } finally {
    clearTimeout(timer)
  }
}
