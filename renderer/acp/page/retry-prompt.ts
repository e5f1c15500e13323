import { detectSelectedSkill } from "../../chat-state/history/selected-skill.ts"
import { typedPrompt } from "../../chat-state/message-text/typed-prompt.ts"
import { focusComposer } from "../../chat-view/composer/composer-focus.ts"
import { clearDraft, getDraft, holdsSentText, returnPrompt } from "../../chat-view/composer/draft.ts"
import { tokenText } from "../../chat-view/composer/skills/tokens.ts"
import { outbox } from "../session/prompt-outbox.ts"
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
  const prompt = outbox.get(messageId)
  if (prompt?.stage === "failed" && !isInComposer(messageId)) returnToComposer(prompt)
  focusComposer()
  useAcpSessionStore.getState().dismissPrompt(messageId)
}

function returnToComposer({ sessionKey, message, media = [] }: OutboxPrompt): void {
  // The copies of the files are staged again, since the prompt can be from before a restart.
  const attachments = media.map(({ stagingId, filePath, fileName, mimeType }) => ({
    id: stagingId,
    fileName,
    mimeType,
    fileSize: 0,
    stagedPath: filePath,
    preview: null,
    status: "staging" as const,
  }))
  const typed = typedPrompt(message)
  const skill = detectSelectedSkill(message)?.name
  // The composer finds a skill by its name in the text. Without any other text, `typedPrompt` returns the name, too.
  const text = skill ? tokenText(skill) + (typed === `/${skill}` ? "" : typed) : typed
  returnPrompt({ sessionKey, text, attachments, sentText: message })
}

/** Whether the composer still holds this prompt, having got it back when sending failed. */
function isInComposer(messageId: string): boolean {
  const prompt = outbox.get(messageId)
  const stagingIds = prompt?.media?.map(({ stagingId }) => stagingId) ?? []
  const attachmentIds = getDraft().attachments.map(({ id }) => id)
  return !!prompt && holdsSentText(prompt.message) && attachmentIds.join() === stagingIds.join()
}
