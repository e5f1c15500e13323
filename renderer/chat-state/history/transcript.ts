import { hostApi } from "../../core/host/host-api.ts"
import type { ChatMessage } from "../types.ts"

/** The messages on disk, for when the gateway can't tell them, or not in full. */
export async function fetchTranscriptHistory(sessionKey: string, limit = 200): Promise<ChatMessage[]> {
  try {
    const answer = await hostApi.sessions.history({ sessionKey, limit })
    return answer.success && Array.isArray(answer.messages) ? (answer.messages as ChatMessage[]) : []
  } catch (error) {
    console.warn("[chat.history] transcript fallback failed:", error)
    return []
  }
}
