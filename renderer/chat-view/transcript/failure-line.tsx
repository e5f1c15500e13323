import { RotateCw } from "lucide-react"
import { useTranslation } from "react-i18next"
import { translateMessage } from "../../core/translate-message.ts"
import { IconButton } from "../../ui/icon-button.tsx"

interface FailureLineProps {
  "data-testid": string
  error: string
  onRetry?: () => void
}

/** Says why a prompt got no reply or only a part of one, with a button to send it again. */
export function FailureLine({ "data-testid": testId, error, onRetry }: FailureLineProps) {
  const { t } = useTranslation("chat")
  return (
    <div
      role="status"
      data-testid={testId}
      className="flex min-w-0 items-center gap-1 text-[12px] text-danger"
    >
      <span className="min-w-0 wrap-anywhere">
        {error ? translateMessage(error) : t("acp.promptRetryFailed")}
      </span>
      {onRetry && <IconButton small icon={RotateCw} label={t("acp.retryPrompt")} onClick={onRetry} />}
    </div>
  )
}
