import type { StagedAttachment } from "../../../common/file-refs.ts"

export interface ComposerAttachment extends StagedAttachment {
  status: "staging" | "ready" | "error"
  error?: string
}

/** A prompt that could not be sent. It returns to the input as soon as its chat is shown and the input is empty. */
export interface ReturnedPrompt {
  sessionKey: string
  text: string
  attachments: ComposerAttachment[]
  /** What the agent gets: the text, or more, such as instructions for a skill. */
  sentText: string
  /**
   * The agent that was chosen for the prompt, or null for the chat's own. Undefined if the page tried to send the
   * prompt, since it then showed that agent's chat.
   */
  targetAgentId?: string | null
}

export interface Draft {
  text: string
  attachments: ComposerAttachment[]
  returned: ReturnedPrompt[]
  /** Prompts that have left the input while the extensions check them. Nothing else holds them. */
  beingChecked: ReturnedPrompt[]
  /** The returned prompt that was last put into the input. */
  cameBack: Pick<ReturnedPrompt, "sessionKey" | "text" | "sentText"> | null
  /** The agent that gets the next message in place of the chat's own. */
  targetAgentId: string | null
}
