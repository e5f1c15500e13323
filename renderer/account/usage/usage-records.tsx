import { useEffect } from "react"
import { BillingSection } from "./billing/billing-section.tsx"
import { useBillingStore } from "./billing/store.ts"
import { ChargeList } from "./charges/charge-list.tsx"
import { useUsageStatsStore } from "./charges/store.ts"
import { isSettled } from "./records/record-list.ts"

export function UsageRecords() {
  const hasCharges = useUsageStatsStore(({ consumeList }) => isSettled(consumeList))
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
