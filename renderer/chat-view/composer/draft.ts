import { create } from "zustand"
import type { StagedAttachment } from "../../../common/file-refs.ts"
import { keepDraft, readDraft } from "./draft-storage.ts"

export interface ComposerAttachment extends StagedAttachment {
  status: "staging" | "ready" | "error"
  error?: string
}

/** A prompt that could not be sent. It waits for its chat to be shown and for an empty input. */
export interface ReturnedPrompt {
  sessionKey: string
  text: string
  attachments: ComposerAttachment[]
}

export interface Draft {
  text: string
  attachments: ComposerAttachment[]
  returned: ReturnedPrompt[]
  /** The agent that gets the next message in place of the chat's own. */
  targetAgentId: string | null
}

const noDraft: Draft = { text: "", attachments: [], returned: [], targetAgentId: null }

/** What the user is about to send. There is one for all chats, and it outlives the page. */
export const useDraft = create<Draft>()(() => ({ ...noDraft, ...readDraft() }))
keepDraft(useDraft)

export const { getState: getDraft, setState: setDraft } = useDraft

const isDraftEmpty = ({ text, attachments }: Draft) => !text && attachments.length === 0

export const canSendDraft = ({ text, attachments }: Draft) =>
  (text.trim() !== "" || attachments.length > 0) && attachments.every(({ status }) => status === "ready")

export const clearDraft = () => setDraft({ text: "", attachments: [], targetAgentId: null })

export const returnPrompt = (prompt: ReturnedPrompt) =>
  setDraft(({ returned }) => ({ returned: [...returned, prompt] }))

/** Puts the prompt that came back to a chat into the input, if nothing stands there. */
export function takeBackPrompt(sessionKey: string): void {
  const draft = getDraft()
  const prompt = draft.returned.find(returned => returned.sessionKey === sessionKey)
  if (!prompt || !isDraftEmpty(draft)) return
  const { text, attachments } = prompt
  setDraft({ text, attachments, returned: draft.returned.filter(returned => returned !== prompt) })
}
