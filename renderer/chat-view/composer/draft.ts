import { create } from "zustand"
import { findSession } from "../../chat-state/sessions/entries.ts"
import { getChat } from "../../chat-state/state.ts"
import { keepDraft, readDraft } from "./draft-storage.ts"
import type { Draft, ReturnedPrompt } from "./draft-types.ts"

const noDraft: Draft = {
  text: "",
  attachments: [],
  returned: [],
  inCheck: [],
  cameBack: null,
  targetAgentId: null,
}

/** What the user is about to send. There is one for all chats, and it outlives the page. */
export const useDraft = create<Draft>()(() => noDraft)
export const { getState: getDraft, setState: setDraft } = useDraft

/** Settles when the draft of the last page is back. What was typed in that moment follows it. */
export const draftRead: Promise<void> = readDraft().then(kept => {
  if (!kept) return
  setDraft(({ text, attachments, returned }) => ({
    cameBack: kept.cameBack,
    text: kept.text + text,
    attachments: [...kept.attachments, ...attachments],
    returned: [...kept.returned, ...returned],
  }))
})
keepDraft(useDraft)

const isDraftEmpty = ({ text, attachments }: Draft) => !text && attachments.length === 0

export const isMessage = ({ text, attachments }: Draft) => text.trim() !== "" || attachments.length > 0

export const canSendDraft = (draft: Draft) =>
  isMessage(draft) && draft.attachments.every(({ status }) => status === "ready")

/** A message with one of these stays until the user has done something about it. */
export const hasFailedAttachment = ({ attachments }: Draft) =>
  attachments.some(({ status }) => status === "error")

export const clearDraft = () => setDraft({ text: "", attachments: [], targetAgentId: null })

/** Empties the composer but for what was added since this draft. */
export function takeFromDraft({ text, attachments }: Draft): void {
  const ids = new Set(attachments.map(({ id }) => id))
  setDraft(now => ({
    text: now.text.startsWith(text) ? now.text.slice(text.length) : now.text,
    attachments: now.attachments.filter(({ id }) => !ids.has(id)),
    targetAgentId: null,
  }))
}

export const returnPrompt = (prompt: ReturnedPrompt) =>
  setDraft(({ returned }) => ({ returned: [...returned, prompt] }))

/** If the page ends before the answered function is called, the prompt stands in the input of the next one. */
export function keepInCheck(prompt: ReturnedPrompt): () => void {
  setDraft(({ inCheck }) => ({ inCheck: [...inCheck, prompt] }))
  return () => setDraft(({ inCheck }) => ({ inCheck: inCheck.filter(one => one !== prompt) }))
}

/** Puts the prompt that came back to a chat into the input, if nothing stands there. */
export function takeBackPrompt(sessionKey: string): void {
  const draft = getDraft()
  const prompt = draft.returned.find(returned => returned.sessionKey === sessionKey)
  if (!prompt || !isDraftEmpty(draft)) return
  const { text, attachments, sentText, targetAgentId = draft.targetAgentId } = prompt
  const returned = draft.returned.filter(one => one !== prompt)
  setDraft({ text, attachments, returned, targetAgentId, cameBack: { sessionKey, text, sentText } })
}

/** What came back to this chat, in the same words still, doesn't go along to the next one: it would be sent there. */
export function leavePrompt(sessionKey: string): void {
  const draft = getDraft()
  const { text, attachments, targetAgentId, returned, cameBack } = draft
  if (cameBack?.sessionKey !== sessionKey || cameBack.text !== text || isDraftEmpty(draft)) return
  // Nobody comes back to a chat that was deleted.
  if (!findSession(getChat().sessions, sessionKey)) return
  const prompt = { ...cameBack, attachments, targetAgentId }
  setDraft({ text: "", attachments: [], targetAgentId: null, returned: [prompt, ...returned] })
}

/** Whether the input still holds the message that was sent in these words. */
export function holdsSentText(sentText: string): boolean {
  const { text, cameBack } = getDraft()
  return sentText === (cameBack?.text === text ? cameBack.sentText : text.trim())
}
