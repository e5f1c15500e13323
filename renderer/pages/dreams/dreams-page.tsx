import { useEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import { isGatewayReady } from "../../core/gateway-state.ts"
import { Page } from "../../core/layout/page.tsx"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { cx } from "../../ui/cx.ts"
import { ConfirmMaintenance, type RiskyAction } from "./confirm-maintenance.tsx"
import { DiarySection } from "./diary-section.tsx"
import { DreamsActions } from "./dreams-actions.tsx"
import { DreamsCallouts } from "./dreams-callouts.tsx"
import { useDreamsStore } from "./dreams-store.ts"
import { EnabledBadge } from "./enabled-badge.tsx"
import { MaintenanceSection } from "./maintenance-section.tsx"
import { PhasesSection } from "./phases-section.tsx"
import { SignalCounts } from "./signal-counts.tsx"
import { SignalsSection } from "./signals-section.tsx"

/**
 * Shows the default agent's memory: its notes, the diary that it writes about them at night, and what it stores for
 * good.
 */
export function DreamsPage() {
  const { t } = useTranslation("dreams")
  const { status, diary, loading, load } = useDreamsStore()
  const isUsable = useGatewayStore(gateway => isGatewayReady(gateway.status))
  const [actionToConfirm, setActionToConfirm] = useState<RiskyAction | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: `isUsable` reloads when the gateway starts or stops.
  useEffect(() => void load(), [load, isUsable])
  useEffect(() => () => useDreamsStore.setState({ error: null, message: null }), [])

  return (
    <>
      <Page
        data-testid="dreams-page"
        title={t("title")}
        badge={status && <EnabledBadge enabled={status.enabled} data-testid="dreams-enabled-badge" />}
        subtitle={t("subtitle")}
        action={<DreamsActions isUsable={isUsable} />}
      >
        {/* Fades in late before the first response, since the page would say that there is nothing. */}
        <div className={cx("flex flex-col gap-6", loading && !status && "animate-fade-in-late")}>
          <SignalCounts status={status} />
          <div className="grid grid-cols-[minmax(0,1fr)_272px] items-start gap-x-4 gap-y-6">
            <DiarySection diary={diary} isLoading={loading} />
            <div className="flex flex-col gap-6">
              <MaintenanceSection isUsable={isUsable} onAsk={setActionToConfirm} />
              <PhasesSection phases={status?.phases} />
            </div>
          </div>
          <SignalsSection status={status} />
          <DreamsCallouts isUsable={isUsable} />
        </div>
      </Page>
      <ConfirmMaintenance action={actionToConfirm} onClose={() => setActionToConfirm(null)} />
    </>
  )
}
