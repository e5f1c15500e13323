import { log } from "../config/log.ts"
import { joinText } from "../protocol/join-text.ts"
import type { AssistantMessage } from "../protocol/messages.ts"
import { appendMessage, readMessages } from "../sessions/transcript.ts"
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
      dropDraft(runId)
    } catch (error) {
      log.info(`A reply that was cut is not kept: ${(error as Error).message}`)
    }
  }
}
