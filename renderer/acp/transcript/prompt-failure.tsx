import { RotateCw } from "lucide-react"
import { useTranslation } from "react-i18next"
import { messageText } from "../../core/message-text.ts"
import { IconButton } from "../../ui/icon-button.tsx"
import { useTranscriptActions } from "./transcript-context.ts"

interface PromptFailureProps {
  messageId: string
  error: string
}

/** Why a prompt was not answered, or not to the end, and the way to send it again. */
export function PromptFailure({ messageId, error }: PromptFailureProps) {
  const { t } = useTranslation("chat")
  const { onRetryPrompt } = useTranscriptActions()
  return (
    <div
      role="status"
      data-testid="acp-prompt-failed"
      className="flex min-w-0 items-center gap-1 text-[12px] text-danger"
    >
      <span className="min-w-0 wrap-anywhere">{error ? messageText(error) : t("acp.promptRetryFailed")}</span>
      {onRetryPrompt && (
        <IconButton
          small
          icon={RotateCw}
          label={t("acp.retryPrompt")}
          onClick={() => onRetryPrompt(messageId)}
        />
      )}
    </div>
  )
}
