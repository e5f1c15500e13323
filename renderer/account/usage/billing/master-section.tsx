/*
 * Puts one date filter over both staff cards. A chosen preset is turned into a range in the
 * billing store, from which both lists are then reloaded.
 */
import { useState } from "react"
import { useTranslation } from "react-i18next"
import { type DatePreset, rangeOf } from "../records/date-range.ts"
import { SectionHead } from "../records/section-head.tsx"
import { useBillingStore } from "./billing-store.ts"
import { RechargeCard } from "./recharge-card.tsx"
import { StaffPaymentsCard } from "./staff-payments-card.tsx"

/** The records that only a company's account sees. */
export function MasterSection() {
  const { t } = useTranslation("dashboard")
  // Kept here, as the store has only the range and not the preset behind it.
  const [preset, setPreset] = useState<DatePreset>("all")
  return (
    <section data-testid="billing-master-section" className="mt-7">
      <SectionHead
        title={t("billing.masterTitle")}
        preset={preset}
        onPreset={chosen => {
          setPreset(chosen)
          const { setBillingDateRange, reloadBilling } = useBillingStore.getState()
          // Has to come before `reloadBilling`, which reads the range from the store.
          setBillingDateRange(rangeOf(chosen))
          reloadBilling().catch(console.error)
        }}
      />
      <div className="space-y-[10px]">
        <StaffPaymentsCard />
        <RechargeCard />
      </div>
    </section>
  )
}
