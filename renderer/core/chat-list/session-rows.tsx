import { type ReactNode, useLayoutEffect, useRef, useState } from "react"
import type { HistoryRow } from "./history.ts"
import type { HistoryActions } from "./history-actions.ts"
import { splitIntoChunks } from "./row-chunks.ts"
import { rowHeight, SessionRow } from "./session-row.tsx"

export interface SessionRowsProps {
  rows: HistoryRow[]
  agentOf: (sessionKey: string) => string
  /** The chat that is shown, if any. */
  currentKey: string | null
  renamingKey: string | null
  actions: HistoryActions
}

/** Renders the rows in chunks. The browser skips those that are out of view, so thousands of rows scroll like a few. */
export function SessionRows({ rows, agentOf, currentKey, renamingKey, actions }: SessionRowsProps) {
  return splitIntoChunks(rows).map(({ position, chunk }) => (
    <RowChunk key={position} length={chunk.length}>
      {wasDrawn =>
        chunk.map(({ key, title }) => (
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
    </RowChunk>
  ))
}

/** A chunk of rows. `wasDrawn` is true once the browser has drawn it, because it came into view or got the focus. */
function RowChunk({ length, children }: { length: number; children: (wasDrawn: boolean) => ReactNode }) {
  const list = useRef<HTMLUListElement>(null)
  const [wasDrawn, setDrawn] = useState(false)
  // A layout effect, since the browser emits the first event with the first frame.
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
