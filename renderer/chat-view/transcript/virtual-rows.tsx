import {
  Fragment,
  type ReactElement,
  type Ref,
  type RefObject,
  useImperativeHandle,
  useRef,
  useState,
} from "react"
import { Virtualizer, type VirtualizerHandle } from "virtua"
import { useKeptRows } from "../../ui/virtual-list/use-kept-rows.ts"
import { bufferSize, EarlierRowsButton, RowsStart, useEarlierRows } from "./earlier-rows.tsx"
import { useRowFocus } from "./use-row-focus.ts"
import { ScrolledElement } from "./use-scroll-anchor.ts"

export interface RowsHandle {
  /** Scrolls to a row and focuses it. */
  scrollToRow(key: string): void
}

interface VirtualRowsProps<Row extends { key: string }> {
  rows: readonly Row[]
  /** Renders a row. Its element must have the key in `data-row`, as `RowFrame` does. */
  children: (row: Row) => ReactElement
  /** The element in which the rows scroll. */
  scrollRef: RefObject<HTMLElement | null>
  /** Pixels. The height of what stands above the rows in that element. */
  startMargin: number
  /** Whether the last change added rows before the first one. What is being read then stays in its place. */
  hasGrownAtStart?: boolean
  /** Called after a copy whose selection begins before the first row. */
  onCopyFromStart?: () => void
  ref?: Ref<RowsHandle>
}

/**
 * Pixels. The estimated height of a row that was never drawn. With a smaller estimate, a jump would draw more rows than
 * fit into the view.
 */
const estimatedHeight = 100

/** The rows of a transcript as a virtual list: only those near the view are in the DOM. */
export function VirtualRows<Row extends { key: string }>({
  rows,
  children,
  scrollRef,
  startMargin,
  hasGrownAtStart = false,
  onCopyFromStart,
  ref,
}: VirtualRowsProps<Row>) {
  const list = useRef<VirtualizerHandle>(null)
  const listElement = useRef<HTMLDivElement>(null)
  const newestRows = useRef(rows)
  newestRows.current = rows
  const [isStartDrawn, setStartDrawn] = useState(false)
  const [next, focusRow] = useRowFocus()
  const [wanted, showEarlier] = useEarlierRows(rows, list, focusRow)
  const keepMounted = useKeptRows(listElement, rows, { next, wanted, onCopyFromStart })
  useImperativeHandle(ref, () => ({
    scrollToRow(key) {
      const index = newestRows.current.findIndex(row => row.key === key)
      const { current: view } = list
      if (!view || index < 0) return
      focusRow(key)
      // A smooth scroll draws all rows in between, which can be thousands.
      const distance = Math.abs(view.getItemOffset(index) - view.scrollOffset)
      view.scrollToIndex(index, { align: "start", smooth: distance < 3 * view.viewportSize })
    },
  }))
  return (
    <ScrolledElement value={scrollRef}>
      {!isStartDrawn && <EarlierRowsButton onClick={showEarlier} />}
      <div ref={listElement}>
        <Virtualizer
          ref={list}
          data={rows}
          scrollRef={scrollRef}
          startMargin={startMargin}
          shift={hasGrownAtStart}
          bufferSize={bufferSize}
          itemSize={estimatedHeight}
          keepMounted={keepMounted}
        >
          {row => (
            <Fragment key={row.key}>
              {row === rows[0] && <RowsStart onChange={setStartDrawn} />}
              {children(row)}
            </Fragment>
          )}
        </Virtualizer>
      </div>
    </ScrolledElement>
  )
}
