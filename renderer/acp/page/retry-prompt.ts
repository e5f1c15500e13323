import { composePrompt } from "../../chat-view/composer/compose-prompt.ts"
import { clearDraft, getDraft } from "../../chat-view/composer/draft.ts"
import { focusComposer } from "../../chat-view/composer/focus.ts"
import { keptPrompts } from "../session/kept-prompts.ts"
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
  const { text, attachments } = getDraft()
  const stagingIds = prompt?.media?.map(({ stagingId }) => stagingId) ?? []
  return (
    prompt?.message === composePrompt(text) && attachments.map(({ id }) => id).join() === stagingIds.join()
  )
}
