import { focusComposer } from "../../chat-view/composer/composer-focus.ts"
import { clearDraft, getDraft, holdsSentText } from "../../chat-view/composer/draft.ts"
import { outbox } from "../session/prompt-outbox.ts"
import { useAcpSessionStore } from "../session/use-acp-session-store.ts"

/** Retries a prompt that is shown as failed. */
export function retryFromPage(messageId: string): void {
  if (isInComposer(messageId)) clearDraft()
  // The focus would be lost with the pressed button.
  focusComposer()
  useAcpSessionStore
    .getState()
    .retryPrompt(messageId)
    .catch(error => console.error("A retry of a prompt failed:", error))
}

/** Whether the composer still holds this prompt, having got it back when sending failed. */
function isInComposer(messageId: string): boolean {
  const prompt = outbox.get(messageId)
  const stagingIds = prompt?.media?.map(({ stagingId }) => stagingId) ?? []
  const attachmentIds = getDraft().attachments.map(({ id }) => id)
  return !!prompt && holdsSentText(prompt.message) && attachmentIds.join() === stagingIds.join()
}
