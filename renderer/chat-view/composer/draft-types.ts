import type { StagedAttachment } from "../../../common/file-refs.ts"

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
