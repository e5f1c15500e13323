import { log } from "../config/log.ts"
import { joinText } from "../protocol/join-text.ts"
import type { AssistantMessage } from "../protocol/messages.ts"
import { appendMessage, readMessages, SessionGone } from "../sessions/transcript.ts"
import { allDrafts, dropDraft, saveDraft } from "./runs-table.ts"

const saveEvery = 500

/** A transcript holds whole messages. What a reply has so far is kept beside it, for a crash in its middle. */
export const keepDrafts = joinText((event, { runId, sessionKey }) => {
  if (event.type === "text") saveDraft({ runId, sessionKey, messageId: event.messageId, text: event.text })
  if (event.type === "ended") dropDraft(runId)
}, saveEvery)

/** Puts the replies into their chats that the last process left unfinished. */
export function restoreDrafts() {
  for (const { runId, sessionKey, messageId, text } of allDrafts()) {
    const message: AssistantMessage = {
      role: "assistant",
      id: messageId,
      timestamp: Date.now(),
      content: [{ type: "text", text }],
      stopReason: "aborted",
    }
    try {
      const isWhole = readMessages(sessionKey).some(({ id }) => id === messageId)
      if (!isWhole) appendMessage(sessionKey, message)
    } catch (error) {
      if (!(error instanceof SessionGone)) {
        log.error(`A reply that was cut waits for the next start: ${(error as Error).message}`)
        continue
      }
    }
    dropDraft(runId)
  }
}
