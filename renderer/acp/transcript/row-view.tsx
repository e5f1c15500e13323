import { Sparkles } from "lucide-react"
import { memo } from "react"
import { cx } from "../../ui/cx.ts"
import { RowContentView } from "./row-content.tsx"
import type { TranscriptRow } from "./rows.ts"

/** The space above a row: a list of rows that are measured can have no margins. */
const spaceAbove: Partial<Record<TranscriptRow["kind"], string>> = {
  "grouped-tool": "",
  "prompt-attachments": "pt-1.5",
  prompt: "pt-6",
}

const userRows = new Set<TranscriptRow["kind"]>(["prompt", "prompt-attachments"])

export const promptAnchorId = (itemId: string) => `acp-user-message-${itemId}`

/** One row in its place: beside the agent's mark, or at the user's side. */
export const TranscriptRowView = memo(({ row }: { row: TranscriptRow }) => {
  const isUserRow = userRows.has(row.kind) || row.groupId.startsWith("user-group:")
  const itemId = itemIdOf(row)
  const isContinued = row.kind === "answer" && row.isContinued
  return (
    <div
      data-acp-group-id={row.groupId}
      data-acp-item-id={itemId}
      data-row={row.key}
      id={row.kind === "prompt" ? promptAnchorId(row.item.id) : undefined}
      data-testid={row.isFirst ? "acp-assistant-turn" : undefined}
      className={cx(
        "relative mx-auto w-full max-w-2xl",
        row.isFirst ? "pt-5" : isContinued ? "" : (spaceAbove[row.kind] ?? "pt-3"),
        isUserRow ? "flex flex-col items-end" : "pl-[35px]",
      )}
    >
      {row.isFirst && <Avatar />}
      <RowContentView row={row} />
    </div>
  )
}, haveSameContent)

const Avatar = () => (
  <span
    aria-hidden
    data-testid="acp-assistant-avatar"
    className="absolute top-[20px] left-0 flex size-[25px] items-center justify-center rounded-lg border border-line bg-surface text-accent"
  >
    <Sparkles size={14} />
  </span>
)

function itemIdOf(row: TranscriptRow): string | undefined {
  if ("item" in row) return row.item.id
  return row.kind === "answer" ? row.itemId : undefined
}

/** Rows are made anew with each change; most say what they said before. */
function haveSameContent({ row: before }: { row: TranscriptRow }, { row }: { row: TranscriptRow }): boolean {
  const keys = Object.keys(row) as (keyof TranscriptRow)[]
  return (
    keys.length === Object.keys(before).length &&
    keys.every(key => row[key] === before[key] || (key === ("part" as string) && isSameText(before, row)))
  )
}

/** The pieces of a long text. */
const isSameText = (before: TranscriptRow, row: TranscriptRow) =>
  before.kind === "answer" &&
  row.kind === "answer" &&
  before.part.kind === "markdown" &&
  row.part.kind === "markdown" &&
  before.part.text === row.part.text
