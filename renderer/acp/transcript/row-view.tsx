import { memo } from "react"
import { AgentMark } from "../../chat-view/transcript/agent-mark.tsx"
import { RowFrame } from "../../chat-view/transcript/row-frame.tsx"
import { RowContentView } from "./row-content.tsx"
import type { TranscriptRow } from "./rows.ts"
import { hasHead } from "./turn-head.tsx"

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
    <RowFrame
      rowKey={row.key}
      isUser={isUserRow}
      data-acp-group-id={row.groupId}
      data-acp-item-id={itemIdOf(row)}
      id={row.kind === "prompt" ? promptAnchorId(row.item.id) : undefined}
      data-testid={isHead ? "acp-assistant-turn" : undefined}
      className={spaceAbove(row)}
    >
      {isHead && <AgentMark data-testid="acp-assistant-avatar" />}
      <RowContentView row={row} />
    </RowFrame>
  )
}, haveSameContent)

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
