import { typedPrompt } from "../../chat-state/message-text/typed-prompt.ts"
import { focusComposer } from "../../chat-view/composer/composer-focus.ts"
import { clearDraft, getDraft, holdsSentText, returnPrompt } from "../../chat-view/composer/draft.ts"
import { outbox } from "../session/prompt-outbox.ts"
import { hasReply } from "../session/show-prompt.ts"
import type { OutboxPrompt } from "../session/types.ts"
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

/** Hides a prompt that is shown as failed. The composer takes it back, since nothing else has its text. */
export function dismissFromPage(messageId: string): void {
  const { timeline, dismissPrompt } = useAcpSessionStore.getState()
  const prompt = outbox.get(messageId)
  // With a part of its reply, the prompt stays in the chat.
  const isHidden = prompt?.stage === "failed" && !hasReply(timeline, messageId)
  if (isHidden && !isInComposer(messageId)) returnToComposer(prompt)
  focusComposer()
  dismissPrompt(messageId)
}

function returnToComposer({ sessionKey, message, media = [] }: OutboxPrompt): void {
  // Their copies are staged again, since the prompt can be from before a restart.
  const attachments = media.map(({ stagingId, filePath, fileName, mimeType }) => ({
    id: stagingId,
    fileName,
    mimeType,
    fileSize: 0,
    stagedPath: filePath,
    preview: null,
    status: "staging" as const,
  }))
  returnPrompt({ sessionKey, text: typedPrompt(message), attachments, sentText: message })
}

/** Whether the composer still holds this prompt, having got it back when sending failed. */
function isInComposer(messageId: string): boolean {
  const prompt = outbox.get(messageId)
  const stagingIds = prompt?.media?.map(({ stagingId }) => stagingId) ?? []
  const attachmentIds = getDraft().attachments.map(({ id }) => id)
  return !!prompt && holdsSentText(prompt.message) && attachmentIds.join() === stagingIds.join()
}
