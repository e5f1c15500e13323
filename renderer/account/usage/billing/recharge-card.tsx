/*
 * Shows a company's recharges one page at a time. The pager loads a page with `fetchRechargeList`,
 * which keeps the date range. The refresh button runs the store's `refresh` instead, which reloads
 * the account and the other lists too and brings this one back to page 1.
 */
import { useTranslation } from "react-i18next"
import type { TableColumn } from "../../../ui/table.tsx"
import { AfterNumber, formatAmount, gapAfterNumber, Moment, textOrDash } from "../records/cells.tsx"
import { RecordPager } from "../records/record-pager.tsx"
import { RecordsCard } from "../records/records-card.tsx"
import type { RechargeRecord } from "./billing-requests.ts"
import { useBillingStore } from "./billing-store.ts"

export function RechargeCard() {
  const { t } = useTranslation("dashboard")
  // `rechargeQuery` already has the requested page while `rechargeList` is still waiting for its
  // response.
  const { rechargeList, rechargeQuery, fetchRechargeList, refresh } = useBillingStore()
  const columns: TableColumn<RechargeRecord>[] = [
    {
      label: t("billing.colMoney"),
      className: "w-[92px] @max-[640px]:w-[80px]",
      isNumber: true,
      // The currency sign sets money apart from the coins in the next column, which get none.
      cell: ({ money }) => `¥${formatAmount(money)}`,
    },
    {
      label: t("billing.colGotToken"),
      className: "w-[150px] @max-[640px]:w-[104px]",
      isNumber: true,
      cell: ({ token }) => formatAmount(token),
    },
    {
      label: t("billing.colTime"),
      className: `w-[150px] @max-[640px]:w-[110px] ${gapAfterNumber}`,
      // Follows a column of numbers, hence the gap in the class and the wrapper.
      cell: ({ time }) => (
        <AfterNumber>
          <Moment value={time} />
        </AfterNumber>
      ),
    },
    { label: t("billing.colOrderId"), isNumber: true, cell: ({ orderId }) => textOrDash(orderId) },
  ]
  return (
    <RecordsCard
      data-testid="billing-recharge-card"
      title={t("billing.rechargeTitle")}
      list={rechargeList}
      columns={columns}
      loadingText={t("billing.loading")}
      emptyText={t("billing.emptyRecharge")}
      onRefresh={refresh}
      footer={<RecordPager query={rechargeQuery} list={rechargeList} onPage={fetchRechargeList} />}
    />
  )
}
