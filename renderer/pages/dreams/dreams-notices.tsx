import { useTranslation } from "react-i18next"
import { Notice } from "../../ui/notice.tsx"
import { useDreamsStore } from "./store.ts"

/** Stays at the bottom of the visible area, where notices come and go without shifting the layout. */
export function DreamsNotices({ isUsable }: { isUsable: boolean }) {
  const { t } = useTranslation("dreams")
  const { error, message } = useDreamsStore()
  if (isUsable && !error && !message) return null
  return (
    <div className="sticky bottom-4 flex max-w-[460px] flex-col items-start gap-2 *:shadow-card">
      {!isUsable && <Notice tone="warn" title={t("gatewayNotReady")} />}
      {error && <Notice tone="danger" title={error} data-testid="dreams-error" />}
      {message && <Notice tone="ok" title={message} data-testid="dreams-action-message" />}
    </div>
  )
}
