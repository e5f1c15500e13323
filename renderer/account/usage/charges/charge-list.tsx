import { useState } from "react"
import { useTranslation } from "react-i18next"
import type { TableColumn } from "../../../ui/table.tsx"
import { ToggleButtons } from "../../../ui/toggle-buttons.tsx"
import { AfterNumber, gapAfterNumber, Moment, momentWidth, Name } from "../records/cells.tsx"
import { type DatePreset, rangeOf } from "../records/date-range.ts"
import { RecordPager } from "../records/record-pager.tsx"
import { RecordsCard } from "../records/records-card.tsx"
import { SectionHead } from "../records/section-head.tsx"
import type { Charge } from "./charge.ts"
import { ChargeDetail } from "./charge-detail.tsx"
import { formatCoins } from "./format-coins.ts"
import { sourceLabel } from "./source-options.ts"
import { useUsageStatsStore } from "./usage-stats-store.ts"

export function ChargeList() {
  const { t } = useTranslation("dashboard")
  const [preset, setPreset] = useState<DatePreset>("today")
  const store = useUsageStatsStore()
  const { consumeList, queryParams, sourceOptions, chatModelOptions } = store

  const columns: TableColumn<Charge>[] = [
    {
      label: t("consume.colSource"),
      className: "w-[170px] @max-[640px]:w-[140px]",
      cell: charge => <Name>{sourceLabel(charge, sourceOptions, chatModelOptions)}</Name>,
    },
    {
      label: t("consume.colOrmicoin"),
      className: "w-[116px] @max-[640px]:w-[92px]",
      isNumber: true,
      cell: ({ ormicoin }) => <Coins>{formatCoins(ormicoin)}</Coins>,
    },
    {
      label: t("consume.colDetail"),
      className: gapAfterNumber,
      cell: charge => (
        <AfterNumber>
          <ChargeDetail charge={charge} />
        </AfterNumber>
      ),
    },
    {
      label: t("consume.colTime"),
      className: momentWidth,
      cell: ({ createTime }) => <Moment value={createTime} />,
    },
  ]

  const choose = (chosen: DatePreset) => {
    setPreset(chosen)
    store.setDateRange(rangeOf(chosen))
  }
  return (
    <section>
      <SectionHead
        title={t("models.subtitle")}
        preset={preset}
        onPreset={chosen => {
          choose(chosen)
          store.handleQuery().catch(console.error)
        }}
      />
      <RecordsCard
        title={t("models.title")}
        hidesTitle
        list={consumeList}
        columns={columns}
        loadingText={t("consume.loading")}
        emptyText={t("consume.empty")}
        onRefresh={() => {
          // The range has to end now, not when it was chosen.
          choose(preset)
          store.refresh()
        }}
        footer={
          <RecordPager
            query={queryParams}
            list={consumeList}
            onPage={pageNum => {
              store.setQueryParams({ pageNum })
              store.fetchConsumeList().catch(console.error)
            }}
          >
            <ToggleButtons
              aria-label={t("consume.pageSize")}
              value={String(queryParams.pageSize)}
              onChange={size => {
                store.setQueryParams({ pageSize: Number(size) })
                store.handleQuery().catch(console.error)
              }}
              options={["10", "20", "50"].map(value => ({ value, label: `${value}${t("consume.perPage")}` }))}
            />
          </RecordPager>
        }
      />
    </section>
  )
}

/** Aligns the decimal points. */
function Coins({ children }: { children: string }) {
  const [whole, decimals] = children.split(".")
  return (
    <>
      {whole}
      <span className="inline-block min-w-[20px] text-left">.{decimals}</span>
    </>
  )
}
