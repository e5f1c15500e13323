import { clearDraft, getDraft, holdsSentText } from "../../chat-view/composer/draft.ts"
import { focusComposer } from "../../chat-view/composer/focus.ts"
import { keptPrompts } from "../session/prompt-outbox.ts"
import { useAcpSessionStore } from "../session/store.ts"

/** Sends a prompt again that is shown as failed. */
export function retryPrompt(messageId: string): void {
  if (isInComposer(messageId)) clearDraft()
  // The pressed button goes away, and the cursor would be lost with it.
  focusComposer()
  useAcpSessionStore
    .getState()
    .retryPrompt(messageId)
    .catch(error => console.error("A prompt could not be sent again:", error))
}

/** The composer got the prompt back as well when it failed. */
function isInComposer(messageId: string): boolean {
  const prompt = keptPrompts.get(messageId)
  const stagingIds = prompt?.media?.map(({ stagingId }) => stagingId) ?? []
  const attachmentIds = getDraft().attachments.map(({ id }) => id)
  return !!prompt && holdsSentText(prompt.message) && attachmentIds.join() === stagingIds.join()
}
