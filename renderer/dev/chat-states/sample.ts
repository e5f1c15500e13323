import type { AcpSessionState } from "../../acp/session/types.ts"
import type { ChatState } from "../../chat-state/types.ts"
import type { ComposerAttachment } from "../../chat-view/composer/draft-types.ts"

export interface ChatStateSample {
  session?: AcpSessionState
  /** The state of the legacy chat page, which is shown if this is set. */
  chat?: Partial<ChatState>
  /** A button to press once the page is rendered: the translation key of its text, or a part of its name. */
  press?: string
  /** The values for the placeholders in the button's text. */
  pressValues?: Record<string, string>
  attachments?: ComposerAttachment[]
  draft?: string
  /** The error with which the host rejects every prompt. */
  refusal?: string
  /** The chat's folder. One that ends in "gone" is unavailable. */
  workspacePath?: string
  isNew?: boolean
  /** Hides the chats whose folder is unavailable from the sidebar. */
  hidesUnavailableChats?: boolean
  gateway?: "starting" | "stopped"
}
