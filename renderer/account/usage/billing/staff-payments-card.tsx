import { useTranslation } from "react-i18next"
import { Badge } from "../../../ui/badge.tsx"
import type { TableColumn } from "../../../ui/table.tsx"
import { formatAmount, Moment, momentWidth, Name, textOrDash } from "../records/cells.tsx"
import { RecordPager } from "../records/record-pager.tsx"
import { RecordsCard } from "../records/records-card.tsx"
import type { StaffPayment } from "./billing-requests.ts"
import { useBillingStore } from "./billing-store.ts"

const paymentMethods = ["paymentAlipay", "paymentWeChat", "paymentBank", "paymentOrmicoin"] as const

/** Lists what a company has paid for the accounts of its staff. The platform calls it signing. */
export function StaffPaymentsCard() {
  const { t } = useTranslation("dashboard")
  const { signList, signQuery, fetchSignList, refresh } = useBillingStore()
  const columns: TableColumn<StaffPayment>[] = [
    { label: t("billing.colSignUser"), cell: ({ name }) => <Name>{textOrDash(name)}</Name> },
    {
      label: t("billing.colPayment"),
      className: "w-[104px] @max-[640px]:w-[92px]",
      cell: ({ paymentMethod }) => (
        <span className="text-muted">
          {t(`billing.${paymentMethods[Number(paymentMethod) - 1] ?? "paymentUnknown"}`)}
        </span>
      ),
    },
    {
      label: t("billing.colMoney"),
      className: "w-[72px] @max-[640px]:w-[68px]",
      isNumber: true,
      cell: ({ money }) => `¥${formatAmount(money)}`,
    },
    {
      label: t("billing.colSignType"),
      className: "w-[94px] @max-[640px]:w-[86px]",
      cell: ({ type }) => (
        <Badge>{t(String(type) === "0" ? "billing.signTypeFirst" : "billing.signTypeRenew")}</Badge>
      ),
    },
    {
      label: t("billing.colGiftToken"),
      className: "w-[80px] @max-[640px]:w-[60px]",
      isNumber: true,
      cell: ({ giftToken }) => formatAmount(giftToken),
    },
    {
      label: t("billing.colDeductedToken"),
      className: "w-[80px] @max-[640px]:w-[60px]",
      isNumber: true,
      cell: ({ deductedOrmiToken }) => formatAmount(deductedOrmiToken),
    },
    { label: t("billing.colTime"), className: momentWidth, cell: ({ time }) => <Moment value={time} /> },
  ]
  return (
    <RecordsCard
      data-testid="billing-sign-card"
      title={t("billing.signTitle")}
      list={signList}
      columns={columns}
      loadingText={t("billing.loading")}
      emptyText={t("billing.emptySign")}
      onRefresh={refresh}
      footer={<RecordPager query={signQuery} list={signList} onPage={fetchSignList} />}
    />
  )
}
