import { type ReactNode, useEffect, useRef, useState } from "react"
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
    <Piece key={position} length={piece.length}>
      {isDrawn =>
        piece.map(({ key, title }) => (
          <SessionRow
            key={key}
            sessionKey={key}
            title={title}
            agent={agentOf(key)}
            current={key === currentKey}
            renaming={key === renamingKey}
            hasButtons={isDrawn}
            actions={actions}
          />
        ))
      }
    </Piece>
  ))
}

/** Knows whether the browser draws it: it is in sight or near, or has the focus. */
function Piece({ length, children }: { length: number; children: (isDrawn: boolean) => ReactNode }) {
  const list = useRef<HTMLUListElement>(null)
  const [isDrawn, setDrawn] = useState(false)
  useEffect(() => {
    const follow = (event: Event) => setDrawn(!(event as ContentVisibilityAutoStateChangeEvent).skipped)
    list.current!.addEventListener("contentvisibilityautostatechange", follow)
  }, [])
  return (
    <ul
      ref={list}
      className="[content-visibility:auto]"
      style={{ containIntrinsicHeight: length * rowHeight }}
    >
      {children(isDrawn)}
    </ul>
  )
}
