import { Plus } from "lucide-react"
import { useState } from "react"
import { Button } from "../../ui/button.tsx"
import { FilterButton } from "../../ui/filter-button.tsx"
import { Pager } from "../../ui/pager.tsx"
import { SearchInput } from "../../ui/search-input.tsx"
import { Row, Section } from "../../ui/section.tsx"
import { SkeletonRows } from "../../ui/skeleton-rows.tsx"
import { Switch } from "../../ui/switch.tsx"
import { Table } from "../../ui/table.tsx"
import { Tabs } from "../../ui/tabs.tsx"

const people = [
  { name: "Jonas Weber", payment: "Alipay", paid: 5600 },
  { name: "Marta Lindqvist", payment: "WeChat", paid: 2000 },
  { name: "Priya Nair", payment: "Bank card", paid: 12_800 },
]

export function Lists() {
  const [words, setWords] = useState("a")
  const [onlyBig, setOnlyBig] = useState(false)
  const rows = people.filter(
    ({ name, paid }) => name.toLowerCase().includes(words.toLowerCase()) && (!onlyBig || paid > 3000),
  )
  return (
    <>
      <div className="mb-[14px] flex items-center gap-2">
        <SearchInput
          value={words}
          onChange={setWords}
          placeholder="Search people"
          className="max-w-[245px]"
        />
        <FilterButton chosen={onlyBig} onChange={setOnlyBig}>
          More than 3,000
        </FilterButton>
      </div>
      <Section title="Records">
        <Table
          aria-label="Records"
          rows={rows}
          rowKey={({ name }) => name}
          columns={[
            {
              label: "#",
              className: "w-[44px]",
              cell: (_, index) => <span className="text-faint">{index + 1}</span>,
            },
            { label: "Staff member", cell: ({ name }) => name },
            { label: "Payment method", cell: ({ payment }) => payment },
            { label: "Amount paid", isNumber: true, cell: ({ paid }) => paid.toLocaleString("en") },
          ]}
        />
        <Pager
          count={`${rows.length} records`}
          position="Page 1 of 2"
          previous="Previous"
          next="Next"
          onNext={() => {}}
        />
      </Section>
    </>
  )
}

export function Sections() {
  return (
    <div className="space-y-6">
      <Section
        title="AI Providers"
        description="Configure your AI model providers and API keys"
        action={
          <Button variant="outline" size="sm">
            <Plus size={14} aria-hidden /> Add Provider
          </Button>
        }
      >
        <Row label="Studio key" description="Anthropic · API Key · claude-opus-4-7">
          {id => <Switch aria-labelledby={id} checked onChange={() => {}} />}
        </Row>
      </Section>
      <Section title="Still loading">
        <SkeletonRows />
      </Section>
    </div>
  )
}

export function TabViews() {
  const [tab, setTab] = useState("changes")
  return (
    <div className="h-32 rounded-xl border border-line bg-surface">
      <Tabs
        aria-label="Files"
        value={tab}
        onChange={setTab}
        tabs={[
          { value: "changes", label: "Changes", content: <p className="p-3">Nothing was changed.</p> },
          { value: "preview", label: "Preview", content: <p className="p-3">Choose a file.</p> },
        ]}
      />
    </div>
  )
}
