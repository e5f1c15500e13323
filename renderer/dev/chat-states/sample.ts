import type { AcpSessionState } from "../../acp/session/types.ts"
import type { ChatState } from "../../chat-state/types.ts"
import type { ComposerAttachment } from "../../chat-view/composer/draft-types.ts"

export interface ChatStateSample {
  session?: AcpSessionState
  /** The same on the page that talks straight to the gateway. */
  chat?: Partial<ChatState>
  /** A button to press when the page stands: the key of its text, or a part of its name. */
  press?: string
  /** What its text has names for. */
  pressValues?: Record<string, string>
  attachments?: ComposerAttachment[]
  draft?: string
  /** What the host says to every prompt. */
  refusal?: string
  /** Where the chat works; one that ends in "gone" can't be reached. */
  workspacePath?: string
  isNew?: boolean
  /** The sidebar shows none of the chats whose folder is gone. */
  isTidy?: boolean
  gateway?: "starting" | "stopped"
}
