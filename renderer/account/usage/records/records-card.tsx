import { Inbox } from "lucide-react"
import { type ReactNode, useId } from "react"
import { cx } from "../../../ui/cx.ts"
import { EmptyState } from "../../../ui/empty-state.tsx"
import { Skeleton } from "../../../ui/skeleton.tsx"
import { Table, type TableColumn } from "../../../ui/table.tsx"
import type { RecordList } from "./record-list.ts"
import { RecordsFailure } from "./records-failure.tsx"

interface RecordsCardProps<Row> {
  /** Also names the table. */
  title: string
  /** The title already stands above the card. */
  hidesTitle?: boolean
  list: RecordList<Row>
  /** All columns but the first, which contains the rows' numbers. */
  columns: readonly TableColumn<Row>[]
  loadingText: string
  emptyText: string
  onRefresh: () => void
  /** Shown below the rows. */
  footer?: ReactNode
  "data-testid"?: string
}

/** Shows a list of records, or a placeholder if there are none. */
export function RecordsCard<Row>(props: RecordsCardProps<Row>) {
  const { title, hidesTitle, list, footer } = props
  const titleId = useId()
  return (
    <div data-testid={props["data-testid"]} className="relative rounded-xl border border-line bg-surface">
      <h3 id={titleId} className={hidesTitle ? "sr-only" : "px-3.5 pt-3 pb-1 font-medium"}>
        {title}
      </h3>
      {list.error && <RecordsFailure {...list} error={list.error} onRefresh={props.onRefresh} />}
      <Rows {...props} titleId={titleId} />
      {list.rows?.length ? <div className="border-t border-line empty:hidden">{footer}</div> : null}
    </div>
  )
}

function Rows<Row>({ list, titleId, ...props }: RecordsCardProps<Row> & { titleId: string }) {
  const { rows, firstNumber, isLoading, error } = list
  const columns: TableColumn<Row>[] = [
    {
      label: "#",
      className: firstNumber + (rows?.length ?? 0) > 1000 ? "w-[52px]" : "w-[38px] @max-[640px]:w-[34px]",
      cell: (_, index) => (
        <span className="whitespace-nowrap text-faint tabular-nums">{firstNumber + index}</span>
      ),
    },
    ...props.columns,
  ]
  if (rows?.length) {
    return (
      <div
        aria-busy={isLoading}
        className={cx(wideEnough, "transition-opacity", isLoading && "opacity-50 delay-150")}
      >
        <Table
          aria-labelledby={titleId}
          columns={columns}
          rows={rows}
          rowKey={(_, index) => firstNumber + index}
        />
      </div>
    )
  }
  if (error) return null
  if (rows) return <EmptyState icon={Inbox} title={props.emptyText} />
  return (
    <div role="status" aria-label={props.loadingText} className={cx(wideEnough, "animate-fade-in-late")}>
      <Table columns={columns.map(asSkeleton)} rows={waitingRows} rowKey={row => row} />
    </div>
  )
}

/** Below 640 px, the columns are narrower. Below 550 px, the table scrolls. */
const wideEnough = "@container overflow-x-auto [&>table]:min-w-[550px]"

const waitingRows = [1, 2, 3, 4, 5, 6]

const asSkeleton = <Row,>({ cell: _, ...column }: TableColumn<Row>): TableColumn<number> => ({
  ...column,
  cell: () => <Skeleton className={cx("h-[12px] w-3/4", column.isNumber && "ml-auto")} />,
})
