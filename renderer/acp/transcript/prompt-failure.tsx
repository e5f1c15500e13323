import { FailureLine } from "../../chat-view/transcript/failure-line.tsx"
import { useTranscriptActions } from "./transcript-context.ts"

interface PromptFailureProps {
  messageId: string
  error: string
  /** Whether there is a button to hide it. The failure of a prompt that was read from the transcript would come back. */
  canDismiss?: boolean
}

export function PromptFailure({ messageId, error, canDismiss }: PromptFailureProps) {
  const { onRetryPrompt, onDismissPrompt } = useTranscriptActions()
  const onRetry = onRetryPrompt && (() => onRetryPrompt(messageId))
  const onDismiss = canDismiss && onDismissPrompt ? () => onDismissPrompt(messageId) : undefined
  return <FailureLine data-testid="acp-prompt-failed" error={error} onRetry={onRetry} onDismiss={onDismiss} />
}
