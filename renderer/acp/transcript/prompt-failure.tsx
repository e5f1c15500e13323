import { FailureLine } from "../../chat-view/transcript/failure-line.tsx"
import { useTranscriptActions } from "./transcript-context.ts"

interface PromptFailureProps {
  messageId: string
  error: string
}

export function PromptFailure({ messageId, error }: PromptFailureProps) {
  const { onRetryPrompt } = useTranscriptActions()
  const onRetry = onRetryPrompt && (() => onRetryPrompt(messageId))
  return <FailureLine data-testid="acp-prompt-failed" error={error} onRetry={onRetry} />
}
