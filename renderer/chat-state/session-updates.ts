import { contentText, withoutWorkingDirectory } from "../../common/user-turn-text.ts"
import { hostApi } from "../core/host/host-api.ts"
import type { StoredMessage } from "./history/last-replies.ts"
import { joinInterruptedReplies } from "./message-text/interrupted-replies.ts"
import type { ChatMessage } from "./types.ts"

/** A stored message in the form of the agent's ACP updates. */
export interface StoredMessageUpdate {
  sessionId: string
  update: {
    sessionUpdate: "user_message_chunk" | "agent_message_chunk"
    messageId: string
    content: { type: "text"; text: string }
  }
}

/** Converts stored messages to updates. Skips those without text, and those whose role `belongs` rejects. */
function messagesToSessionUpdates(
  sessionId: string,
  messages: readonly unknown[],
  idPrefix: string,
  belongs: (role: unknown) => boolean,
): StoredMessageUpdate[] {
  return (messages as readonly (StoredMessage | null)[]).flatMap((message, index) => {
    // The gateway writes the working directory above each prompt, but the agent's own updates don't contain it.
    const text = withoutWorkingDirectory(contentText(message?.content)).trim()
    if (!message || !text || !belongs(message.role)) return []
    const sessionUpdate = message.role === "user" ? "user_message_chunk" : "agent_message_chunk"
    const messageId = message.id ? String(message.id) : `${idPrefix}-${index}`
    return { sessionId, update: { sessionUpdate, messageId, content: { type: "text", text } } }
  })
}

/** Converts the messages of a scheduled task. All that aren't the user's count as the agent's. */
export const cronHistoryToSessionUpdates = (sessionId: string, messages: readonly unknown[]) =>
  messagesToSessionUpdates(sessionId, messages, "cron-history", () => true)

/** Converts the messages in the gateway's transcript, without tool results. */
export const transcriptToSessionUpdates = (sessionId: string, messages: readonly unknown[]) =>
  messagesToSessionUpdates(
    sessionId,
    messages,
    "transcript-history",
    role => role === "user" || role === "assistant",
  )

export async function fetchCronSessionHistory(sessionKey: string, limit = 200): Promise<ChatMessage[]> {
  const response = (await hostApi.cron.sessionHistory({ sessionKey, limit })) as
    | { messages?: unknown }
    | undefined
  return joinInterruptedReplies(Array.isArray(response?.messages) ? response.messages : [])
}
