import { memo } from "react"
import { AgentMark } from "../../chat-view/transcript/agent-mark.tsx"
import { isSameRow } from "../../chat-view/transcript/is-same-row.ts"
import { RowFrame } from "../../chat-view/transcript/row-frame.tsx"
import { RowContentView } from "./row-content.tsx"
import type { TranscriptRow } from "./rows.ts"
import { hasGraph } from "./turn-head.tsx"

function spaceAbove(row: TranscriptRow): string {
  switch (row.kind) {
    case "prompt":
      return "pt-[24px]"
    case "prompt-attachments":
      return "pt-1.5"
    case "turn-head":
      return hasGraph(row) ? "pt-[20px]" : "pt-[8px]"
    case "reply":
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

/** A row of the transcript, on the agent's or the user's side. */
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
}, isSameRow)

function itemIdOf(row: TranscriptRow): string | undefined {
  if ("item" in row) return row.item.id
  return row.kind === "reply" ? row.itemId : undefined
}
