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
  /** What went to the agent: the text, or more. */
  sentText: string
  /** The agent that it was meant for, when it got no further than the composer. */
  targetAgentId?: string | null
}

export interface Draft {
  text: string
  attachments: ComposerAttachment[]
  returned: ReturnedPrompt[]
  /** These have left the input, and nobody else has them yet. */
  inCheck: ReturnedPrompt[]
  /** The last of them that was put into the input. */
  cameBack: Pick<ReturnedPrompt, "sessionKey" | "text" | "sentText"> | null
  /** The agent that gets the next message in place of the chat's own. */
  targetAgentId: string | null
}
