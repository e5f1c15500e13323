import { useTranslation } from "react-i18next"
import { Button } from "../../ui/button.tsx"
import type { RecoveryText } from "./recovery-text.ts"
import { useTranscriptActions } from "./transcript-context.ts"

/**
 * Says that a run is being resumed after an interruption, such as a lost connection, or asks whether to continue it.
 * `text` is the key of the translation.
 */
export function RecoveryLine({ text }: { text: RecoveryText }) {
  const { t } = useTranslation("chat")
  const { onContinueRun } = useTranscriptActions()
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-1.5 text-[12px] text-muted">
      <p role="status" data-testid="acp-chat-recovery-status">
        {t(text)}
      </p>
      {text === "recovery.blocked" && onContinueRun && (
        <Button size="sm" variant="outline" onClick={onContinueRun}>
          {t("runError.continueExecution")}
        </Button>
      )}
    </div>
  )
}
