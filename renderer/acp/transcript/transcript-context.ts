import { createContext, useContext } from "react"

/** What the page lets the rows do. It stays the same object while text streams in. */
export interface TranscriptActions {
  agentLabel: string
  onRetryPrompt?: (messageId: string) => void
  /** Lets the run go on that waits for the user to confirm it. */
  onContinueRun?: () => void
  onPermissionSelect?: (requestId: string, optionId: string, shownAt: number) => void
  /** The real path of the chat's folder. Without it, the files that a turn changed aren't listed. */
  workspaceRoot?: string
  /** Opens a file that the agent names as evidence. */
  onOpenEvidence?: (path: string) => void
}

export const TranscriptContext = createContext<TranscriptActions>({ agentLabel: "Tessro" })
export const useTranscriptActions = () => useContext(TranscriptContext)
