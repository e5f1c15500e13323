/*
 * Shows a skeleton until the lists that matter for the account have responded. For a master
 * account these are all three, otherwise just the allocations: `refresh` doesn't load the staff
 * lists then, so waiting for them would not end.
 */
import { useTranslation } from "react-i18next"
import { Skeleton } from "../../../ui/skeleton.tsx"
import { hasResponded } from "../records/record-list.ts"
import { AllocationSection } from "./allocation-section.tsx"
import { isMaster } from "./billing-requests.ts"
import { useBillingStore } from "./billing-store.ts"
import { MasterSection } from "./master-section.tsx"

/** Appears when all of its lists are loaded, so that none moves another. */
export function BillingSection() {
  const { t } = useTranslation("dashboard")
  const { masterSub, signList, rechargeList, allocationList } = useBillingStore()
  // Also false while the account is null. If its first request fails, the allocations appear
  // alone.
  const hasStaff = isMaster(masterSub)
  const lists = hasStaff ? [allocationList, signList, rechargeList] : [allocationList]
  return (
    <div data-testid="billing-section">
      {lists.every(hasResponded) ? (
        <>
          {hasStaff && <MasterSection />}
          <AllocationSection />
        </>
      ) : (
        <div role="status" aria-label={t("billing.loading")} className="mt-7 animate-fade-in-late">
          <Skeleton className="h-[14px] w-40" />
        </div>
      )}
    </div>
  )
}
