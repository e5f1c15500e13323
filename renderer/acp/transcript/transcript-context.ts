import { createContext, useContext } from "react"

/**
 * What the page lets the rows do. The object stays the same while text streams in, so that the rows don't re-render.
 */
export interface TranscriptActions {
  agentLabel: string
  onRetryPrompt?: (messageId: string) => void
  onDismissPrompt?: (messageId: string) => void
  /** Resumes the run that waits for the user's confirmation. */
  onContinueRun?: () => void
  onPermissionSelect?: (requestId: string, optionId: string, shownAt: number) => void
  /** The real path of the chat's folder. Without it, the files that a turn changed aren't listed. */
  workspaceRoot?: string
  /** Opens a file that the agent names as evidence. */
  onOpenEvidence?: (path: string) => void
}

export const TranscriptContext = createContext<TranscriptActions>({ agentLabel: "Tessro" })
export const useTranscriptActions = () => useContext(TranscriptContext)
