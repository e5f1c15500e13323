import { ExternalLink } from "lucide-react"
import { useTranslation } from "react-i18next"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { Button } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import { useDreamsStore } from "./dreams-store.ts"

/** The buttons in the page's heading. */
export function DreamsActions({ isUsable }: { isUsable: boolean }) {
  const { t } = useTranslation(["dreams", "common"])
  const { status, loading, work, isOpening, load, setEnabled, openFullView } = useDreamsStore()
  const isRunning = useGatewayStore(gateway => gateway.status.state === "running")
  const isSwitching = work === "switch"
  const isEnabled = status?.enabled === true
  return (
    <div className="flex shrink-0 items-center gap-2">
      <Button
        variant="outline"
        size="sm"
        data-testid={isEnabled ? "dreams-disable" : "dreams-enable"}
        busy={isSwitching}
        disabled={!isUsable || (!isSwitching && (work !== null || loading))}
        onClick={() => setEnabled(!isEnabled)}
      >
        {/* As wide as the longer of its two texts, so that the layout doesn't shift when they change. */}
        <span className="grid justify-items-center">
          {(["enable", "disable"] as const).map(action => (
            <span
              key={action}
              className={cx("col-start-1 row-start-1", isEnabled === (action === "enable") && "invisible")}
            >
              {t(`actions.${action}`)}
            </span>
          ))}
        </span>
      </Button>
      <Button
        variant="outline"
        size="sm"
        data-testid="dreams-refresh"
        busy={loading && isUsable}
        disabled={!isUsable}
        onClick={() => load({ anew: true })}
      >
        {t("common:actions.refresh")}
      </Button>
      <Button
        variant="outline"
        size="sm"
        data-testid="dreams-open-full-ui"
        busy={isOpening}
        disabled={!isRunning}
        onClick={openFullView}
      >
        {t("openFullUi")}
        <ExternalLink size={14} aria-hidden className="text-faint" />
      </Button>
    </div>
  )
}
