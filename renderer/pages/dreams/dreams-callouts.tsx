import { useTranslation } from "react-i18next"
import { Callout } from "../../ui/callout.tsx"
import { useDreamsStore } from "./dreams-store.ts"

/** Stays at the bottom of the visible area, where messages come and go without shifting the layout. */
export function DreamsCallouts({ isUsable }: { isUsable: boolean }) {
  const { t } = useTranslation("dreams")
  const { error, message } = useDreamsStore()
  if (isUsable && !error && !message) return null
  return (
    <div className="sticky bottom-4 flex max-w-[460px] flex-col items-start gap-2 *:shadow-card">
      {!isUsable && <Callout tone="warn" title={t("gatewayNotReady")} />}
      {error && <Callout tone="danger" title={error} data-testid="dreams-error" />}
      {message && <Callout tone="ok" title={message} data-testid="dreams-action-message" />}
    </div>
  )
}
