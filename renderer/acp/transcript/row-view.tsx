import { Sparkles } from "lucide-react"
import { memo } from "react"
import { cx } from "../../ui/cx.ts"
import { RowContentView } from "./row-content.tsx"
import type { TranscriptRow } from "./rows.ts"
import { hasHead } from "./turn-head.tsx"

/** A list of rows that are measured can have no margins. */
function spaceAbove(row: TranscriptRow): string {
  switch (row.kind) {
    case "prompt":
      return "pt-[24px]"
    case "prompt-attachments":
      return "pt-1.5"
    case "turn-head":
      return hasHead(row) ? "pt-[20px]" : "pt-[8px]"
    case "answer":
      return row.isContinued ? "" : "pt-[12px]"
    case "tool-group":
      return row.from === 0 ? "pt-[12px]" : ""
    case "turn-end":
      return ""
    default:
      return "pt-[12px]"
  }
}

const promptAnchorId = (itemId: string) => `acp-user-message-${itemId}`

/** One row in its place: beside the agent's mark, or at the user's side. */
export const TranscriptRowView = memo(({ row }: { row: TranscriptRow }) => {
  const isUserRow = row.groupId.startsWith("user-group:")
  const isHead = row.kind === "turn-head"
  return (
    <div
      data-acp-group-id={row.groupId}
      data-acp-item-id={itemIdOf(row)}
      data-row={row.key}
      id={row.kind === "prompt" ? promptAnchorId(row.item.id) : undefined}
      data-testid={isHead ? "acp-assistant-turn" : undefined}
      className={cx(
        "relative mx-auto w-full max-w-2xl",
        spaceAbove(row),
        isUserRow ? "flex flex-col items-end" : "pl-[35px]",
      )}
    >
      {isHead && <Avatar />}
      <RowContentView row={row} />
    </div>
  )
}, haveSameContent)

/** Stands beside the first thing in the turn, which may be the next row. */
const Avatar = () => (
  <span
    aria-hidden
    data-testid="acp-assistant-avatar"
    className="absolute top-[21px] left-0 flex size-[25px] items-center justify-center rounded-lg border border-line bg-surface text-accent"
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
    keys.every(
      key => isSame(row[key], before[key]) || (key === ("part" as string) && isSameText(before, row)),
    )
  )
}

/** Lists are made anew as well. */
const isSame = (one: unknown, other: unknown) =>
  one === other ||
  (Array.isArray(one) &&
    Array.isArray(other) &&
    one.length === other.length &&
    one.every((entry, index) => entry === other[index]))

/** The pieces of a long text. */
const isSameText = (before: TranscriptRow, row: TranscriptRow) =>
  before.kind === "answer" &&
  row.kind === "answer" &&
  before.part.kind === "markdown" &&
  row.part.kind === "markdown" &&
  before.part.text === row.part.text
