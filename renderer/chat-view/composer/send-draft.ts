import type { QuickAccessSkill } from "../../../common/skill-record.ts"
import { getChat } from "../../chat-state/chat-store.ts"
import { rendererExtensions } from "../../extensions/registry.ts"
import { extensionsAllow } from "./ask-extensions.ts"
import { type ComposedPrompt, composePrompt } from "./compose-prompt.ts"
import { canSendDraft, getDraft, removeSentDraft, returnPrompt, storeWhileChecked } from "./draft.ts"
import type { ComposerAttachment, Draft } from "./draft-types.ts"

export type ReadyAttachment = ComposerAttachment & { status: "ready" }

/** Resolves to false or rejects if the message was not sent. */
export type SendPrompt = (
  text: string,
  attachments?: ReadyAttachment[],
  targetAgentId?: string,
  selectedSkill?: ComposedPrompt["skill"],
) => Promise<boolean>

interface SendOptions {
  /** Whether the user has confirmed a skill that doesn't seem to fit. */
  isConfirmed: boolean
  /** Called instead of sending the message if the user has to confirm the skill first. */
  onDoubt: (skill: QuickAccessSkill) => void
}

let isComposing = false

export async function sendDraft(onSend: SendPrompt, { isConfirmed, onDoubt }: SendOptions): Promise<void> {
  const draft = getDraft()
  if (isComposing || !canSendDraft(draft)) return
  const sessionKey = getChat().currentSessionKey
  const composing = composePrompt(draft, isConfirmed)
  if (!(composing instanceof Promise)) return send(onSend, draft, composing)

  isComposing = true
  const prompt = await composing.finally(() => {
    isComposing = false
  })
  // The draft stays in the input when the user goes to another chat. It wasn't meant to be sent there.
  if (getChat().currentSessionKey !== sessionKey) return
  if ("doubtful" in prompt) onDoubt(prompt.doubtful)
  else await send(onSend, draft, prompt)
}

/** Empties the composer immediately: the page's promise may take as long as the whole reply. */
async function send(
  onSend: SendPrompt,
  draft: Draft,
  { text: sentText, skill }: ComposedPrompt,
): Promise<void> {
  const { text, attachments, targetAgentId } = draft
  const ready = attachments as ReadyAttachment[]
  console.debug(
    `[handleSend] attachments=${attachments.length}, ready=${ready.length}, sending=${ready.length > 0}`,
  )
  removeSentDraft(draft)
  const attached = ready.length ? ready : undefined
  const targetAgent = targetAgentId ?? undefined
  let endCheck = () => {}
  if (rendererExtensions.hasChatBeforeSendHooks()) {
    const { currentSessionKey: sessionKey, currentAgentId } = getChat()
    const prompt = { sessionKey, text, attachments, sentText, targetAgentId }
    endCheck = storeWhileChecked(prompt)
    const isAllowed = await extensionsAllow({
      text: text.trim(),
      attachments: attached,
      targetAgentId: targetAgent ?? currentAgentId,
    })
    // The user may have gone to another chat meanwhile, for which the message isn't meant.
    if (!isAllowed || getChat().currentSessionKey !== sessionKey) {
      returnPrompt(prompt)
      return endCheck()
    }
  }
  const attempt = (async () => onSend(sentText, attached, targetAgent, skill))()
  // Only after `onSend` was called: until then, nothing else holds the prompt.
  endCheck()
  // By now, the page shows the chat that gets the prompt, even if it is another agent's.
  const sessionKey = getChat().currentSessionKey
  const isSent = await attempt.catch(error => {
    console.warn("A message could not be sent:", error)
    return false
  })
  if (isSent === false) returnPrompt({ sessionKey, text, attachments, sentText })
}
