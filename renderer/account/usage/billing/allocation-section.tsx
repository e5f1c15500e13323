/*
 * Draws the allocation list of the billing store as a table, with the giver and receiver before
 * the amount. The refresh button runs the `refresh` of the whole store, not just of this list,
 * because the account is requested again first and decides whose records are loaded.
 */
import { useTranslation } from "react-i18next"
import type { TableColumn } from "../../../ui/table.tsx"
import {
  AfterNumber,
  formatAmount,
  gapAfterNumber,
  Moment,
  momentWidth,
  Name,
  textOrDash,
} from "../records/cells.tsx"
import { RecordsCard } from "../records/records-card.tsx"
import type { AllocationRecord } from "./billing-requests.ts"
import { useBillingStore } from "./billing-store.ts"

/** The coins that the user got from others or gave to them. */
export function AllocationSection() {
  const { t } = useTranslation("dashboard")
  // Without a selector, this renders again on any change in the store, including those of the
  // other lists.
  const { allocationList, refresh } = useBillingStore()
  // Passed to the card as well, which is told not to show it because the heading is drawn here.
  const title = t("billing.allocationTitle")
  // Built inside the component because the labels need `t`.
  const columns: TableColumn<AllocationRecord>[] = [
    {
      label: t("billing.colFromUser"),
      className: "w-[116px] @max-[640px]:w-[98px]",
      cell: ({ fromUserNickName }) => <Name>{textOrDash(fromUserNickName)}</Name>,
    },
    {
      label: t("billing.colToUser"),
      className: "w-[116px] @max-[640px]:w-[98px]",
      cell: ({ toUserNickName }) => <Name>{textOrDash(toUserNickName)}</Name>,
    },
    {
      label: t("billing.colAmount"),
      className: "w-[148px] @max-[640px]:w-[86px]",
      isNumber: true,
      cell: record => formatAmount(record.amount),
    },
    {
      label: t("billing.colRemark"),
      className: gapAfterNumber,
      // `AfterNumber` in the cell goes with `gapAfterNumber` on the column, as this one follows a
      // column of numbers.
      cell: ({ remark }) => (
        <AfterNumber>
          <span className="text-muted">{textOrDash(remark)}</span>
        </AfterNumber>
      ),
    },
    {
      label: t("billing.colTime"),
      className: momentWidth,
      cell: ({ createTime }) => <Moment value={createTime} />,
    },
  ]
  return (
    <section data-testid="billing-allocation-section" className="mt-7">
      <h2 className="mb-2 text-[13px] font-medium text-muted">{title}</h2>
      <RecordsCard
        title={title}
        hidesTitle
        list={allocationList}
        columns={columns}
        loadingText={t("billing.loading")}
        emptyText={t("billing.emptyAllocation")}
        onRefresh={refresh}
      />
    </section>
  )
}
