import { type ReactNode, useLayoutEffect, useRef, useState } from "react"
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
      {wasDrawn =>
        piece.map(({ key, title }) => (
          <SessionRow
            key={key}
            sessionKey={key}
            title={title}
            agent={agentOf(key)}
            current={key === currentKey}
            renaming={key === renamingKey}
            hasButtons={wasDrawn}
            actions={actions}
          />
        ))
      }
    </Piece>
  ))
}

/** Knows whether the browser has ever drawn it: it came into sight, or got the focus. */
function Piece({ length, children }: { length: number; children: (wasDrawn: boolean) => ReactNode }) {
  const list = useRef<HTMLUListElement>(null)
  const [wasDrawn, setDrawn] = useState(false)
  // Before the first frame: with that the browser tells.
  useLayoutEffect(() => {
    list.current!.addEventListener("contentvisibilityautostatechange", event => {
      if (!(event as ContentVisibilityAutoStateChangeEvent).skipped) setDrawn(true)
    })
  }, [])
  return (
    <ul
      ref={list}
      className="[content-visibility:auto]"
      style={{ containIntrinsicHeight: length * rowHeight }}
    >
      {children(wasDrawn)}
    </ul>
  )
}
