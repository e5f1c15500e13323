import { getChat } from "../../chat-state/state.ts"
import { composePrompt } from "./compose-prompt.ts"
import { canSendDraft, clearDraft, getDraft, returnPrompt } from "./draft.ts"
import type { ComposerAttachment } from "./draft-types.ts"

export type ReadyAttachment = ComposerAttachment & { status: "ready" }

/** False, or an error, means that the message was not sent. */
export type SendPrompt = (
  text: string,
  attachments?: ReadyAttachment[],
  targetAgentId?: string,
) => Promise<boolean>

/** Empties the composer at once. The page's promise may last as long as the whole reply. */
export async function sendDraft(onSend: SendPrompt): Promise<void> {
  const draft = getDraft()
  if (!canSendDraft(draft)) return
  const { text, attachments, targetAgentId } = draft
  const ready = attachments as ReadyAttachment[]
  console.debug(
    `[handleSend] attachments=${attachments.length}, ready=${ready.length}, sending=${ready.length > 0}`,
  )
  clearDraft()
  const attempt = (async () =>
    onSend(composePrompt(text), ready.length ? ready : undefined, targetAgentId ?? undefined))()
  // By now the page shows the chat that the prompt goes to, also when that is another agent's.
  const sessionKey = getChat().currentSessionKey
  const isSent = await attempt.catch(error => {
    console.warn("A message could not be sent:", error)
    return false
  })
  if (isSent === false) returnPrompt({ sessionKey, text, attachments })
}
