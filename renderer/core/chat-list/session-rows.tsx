import type { HistoryRow } from "./history.ts"
import type { HistoryActions } from "./history-actions.ts"
import { piecesOf } from "./row-pieces.ts"
import { rowHeight, SessionRow } from "./session-row.tsx"

export interface SessionRowsProps {
  rows: HistoryRow[]
  agentOf: (sessionKey: string) => string
  /** The chat that is shown, and the one that is being renamed. */
  currentKey: string | null
  renamingKey: string | null
  actions: HistoryActions
}

/** In pieces that the browser skips while they are out of sight, so that thousands of rows scroll like a few. */
export function SessionRows({ rows, agentOf, currentKey, renamingKey, actions }: SessionRowsProps) {
  return piecesOf(rows).map(({ position, piece }) => (
    <ul
      key={position}
      className="[content-visibility:auto]"
      style={{ containIntrinsicHeight: piece.length * rowHeight }}
    >
      {piece.map(({ key, title }) => (
        <SessionRow
          key={key}
          sessionKey={key}
          title={title}
          agent={agentOf(key)}
          current={key === currentKey}
          renaming={key === renamingKey}
          actions={actions}
        />
      ))}
    </ul>
  ))
}
