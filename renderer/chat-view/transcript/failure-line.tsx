import { RotateCw, X } from "lucide-react"
import { useTranslation } from "react-i18next"
import { translateMessage } from "../../core/translate-message.ts"
import { IconButton } from "../../ui/icon-button.tsx"

interface FailureLineProps {
  "data-testid": string
  error: string
  onRetry?: () => void
  onDismiss?: () => void
}

/** Says why a prompt got no reply or only a part of one, with buttons to send it again and to hide it. */
export function FailureLine({ "data-testid": testId, error, onRetry, onDismiss }: FailureLineProps) {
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
      {onDismiss && <IconButton small icon={X} label={t("acp.dismiss")} onClick={onDismiss} />}
    </div>
  )
}
