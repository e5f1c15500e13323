import { useTranslation } from "react-i18next"
import type { RecoveryText } from "./recovery-place.ts"

export function RecoveryLine({ text }: { text: RecoveryText }) {
  const { t } = useTranslation("chat")
  return (
    <p role="status" data-testid="acp-chat-recovery-status" className="text-[12px] text-muted">
      {t(text)}
    </p>
  )
}
