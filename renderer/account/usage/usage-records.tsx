/*
 * Opens the stores for charges and billing together on mount, and shows the charge list followed
 * by the billing section. The sections get no props. Billing is already loading while its section
 * still waits for the first response about charges.
 */
import { useEffect } from "react"
import { BillingSection } from "./billing/billing-section.tsx"
import { useBillingStore } from "./billing/billing-store.ts"
import { ChargeList } from "./charges/charge-list.tsx"
import { useUsageStatsStore } from "./charges/usage-stats-store.ts"
import { hasResponded } from "./records/record-list.ts"

export function UsageRecords() {
  const hasCharges = useUsageStatsStore(({ consumeList }) => hasResponded(consumeList))
  useEffect(() => {
    useUsageStatsStore.getState().open()
    useBillingStore.getState().open().catch(console.error)
  }, [])
  return (
    <>
      <ChargeList />
      {/* Waits for the list above, which would push it down. */}
      {hasCharges && <BillingSection />}
    </>
  )
}
