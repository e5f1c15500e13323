import type { ReactNode } from "react"
import { useTranslation } from "react-i18next"
import { Pager } from "../../../ui/pager.tsx"
import type { PageQuery, RecordList } from "./record-list.ts"

interface RecordPagerProps {
  query: PageQuery
  list: RecordList<unknown>
  onPage: (pageNum: number) => void
  children?: ReactNode
}

export function RecordPager({ query, list, onPage, children }: RecordPagerProps) {
  const { t } = useTranslation("dashboard")
  const { total, firstNumber, isLoading } = list
  const last = Math.max(1, Math.ceil(total / query.pageSize))
  // If a request failed, the rows are still those of another page.
  const page = isLoading ? query.pageNum : Math.ceil(firstNumber / query.pageSize)
  const current = Math.min(page, last)
  return (
    <Pager
      count={t("billing.totalRecords", { count: total })}
      position={t("consume.page", { current, total: last })}
      previous={t("consume.prev")}
      next={t("consume.next")}
      {...(current > 1 && { onPrevious: () => onPage(current - 1) })}
      {...(current < last && { onNext: () => onPage(current + 1) })}
    >
      {children}
    </Pager>
  )
}
