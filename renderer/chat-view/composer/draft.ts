import { create } from "zustand"
import { getChat } from "../../chat-state/chat-store.ts"
import { findSession } from "../../chat-state/sessions/chat-list-entries.ts"
import { persistDraft } from "./draft-storage.ts"
import type { Draft, ReturnedPrompt } from "./draft-types.ts"

const noDraft: Draft = {
  text: "",
  attachments: [],
  returned: [],
  beingChecked: [],
  cameBack: null,
  targetAgentId: null,
}

/** What the user is about to send. All chats share one draft, and it survives a restart of the application. */
export const useDraft = create<Draft>()(() => noDraft)
export const { getState: getDraft, setState: setDraft } = useDraft

persistDraft(useDraft)

const isDraftEmpty = ({ text, attachments }: Draft) => !text && attachments.length === 0

export const isMessage = ({ text, attachments }: Draft) => text.trim() !== "" || attachments.length > 0

export const canSendDraft = (draft: Draft) =>
  isMessage(draft) && draft.attachments.every(({ status }) => status === "ready")

/** Whether an attachment has failed. The message then can't be sent until the user has done something about it. */
export const hasFailedAttachment = ({ attachments }: Draft) =>
  attachments.some(({ status }) => status === "error")

export const clearDraft = () => setDraft({ text: "", attachments: [], targetAgentId: null })

/** Removes a sent draft from the composer. What was added since then stays. */
export function removeSentDraft({ text, attachments }: Draft): void {
  const ids = new Set(attachments.map(({ id }) => id))
  setDraft(now => ({
    text: now.text.startsWith(text) ? now.text.slice(text.length) : now.text,
    attachments: now.attachments.filter(({ id }) => !ids.has(id)),
    targetAgentId: null,
  }))
}

export const returnPrompt = (prompt: ReturnedPrompt) =>
  setDraft(({ returned }) => ({ returned: [...returned, prompt] }))

/**
 * Stores a prompt while the extensions check it. Returns a function that ends this. If the page closes earlier, the
 * next page has the prompt in its input.
 */
export function storeWhileChecked(prompt: ReturnedPrompt): () => void {
  setDraft(({ beingChecked }) => ({ beingChecked: [...beingChecked, prompt] }))
  return () => setDraft(({ beingChecked }) => ({ beingChecked: beingChecked.filter(one => one !== prompt) }))
}

/** Puts a prompt that was returned to this chat into the input, if that is empty. */
export function restoreReturnedPrompt(sessionKey: string): void {
  const draft = getDraft()
  const prompt = draft.returned.find(returned => returned.sessionKey === sessionKey)
  if (!prompt || !isDraftEmpty(draft)) return
  const { text, attachments, sentText, targetAgentId = draft.targetAgentId } = prompt
  const returned = draft.returned.filter(one => one !== prompt)
  setDraft({ text, attachments, returned, targetAgentId, cameBack: { sessionKey, text, sentText } })
}

/**
 * Takes a returned prompt out of the input when the user leaves its chat, as it would be sent in the next one. If the
 * user has changed its text, it stays.
 */
export function leavePromptWithChat(sessionKey: string): void {
  const draft = getDraft()
  const { text, attachments, targetAgentId, returned, cameBack } = draft
  if (cameBack?.sessionKey !== sessionKey || cameBack.text !== text || isDraftEmpty(draft)) return
  // Nobody returns to a deleted chat, so the prompt stays in the input.
  if (!findSession(getChat().sessions, sessionKey)) return
  const prompt = { ...cameBack, attachments, targetAgentId }
  setDraft({ text: "", attachments: [], targetAgentId: null, returned: [prompt, ...returned] })
}

/** Whether the input still holds the message that was sent as `sentText`. */
export function holdsSentText(sentText: string): boolean {
  const { text, cameBack } = getDraft()
  return sentText === (cameBack?.text === text ? cameBack.sentText : text.trim())
}
