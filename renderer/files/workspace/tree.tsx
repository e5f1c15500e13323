import { type KeyboardEvent, useId, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { Virtualizer, type VirtualizerHandle } from "virtua"
import type { FileTreeNode } from "../../../common/file-refs.ts"
import { stepThroughTree } from "./tree-keys.ts"
import { TreeRowView } from "./tree-row.tsx"
import { useSteadyRows } from "./use-steady-rows.ts"
import type { TreeRow } from "./visible-rows.ts"

interface TreeProps {
  rows: TreeRow[]
  truncated?: boolean
  selected: string | undefined
  isFresh: (node: FileTreeNode) => boolean
  onToggle: (folder: string) => void
  onSelect: (file: string) => void
}

const rowPlaces = { rowHeight: 26, start: 6 }

/** A folder may hold thousands of files, so only the rows in view are drawn. */
export function Tree({ rows, truncated, selected, isFresh, onToggle, onSelect }: TreeProps) {
  const { t } = useTranslation("chat")
  const id = useId()
  const scroller = useRef<HTMLDivElement>(null)
  const list = useRef<VirtualizerHandle>(null)
  useSteadyRows(scroller, rows, rowPlaces)
  /** The row that the keys move from. */
  const [current, setCurrent] = useState<{ relPath: string; byKey: boolean }>()
  const place = rows.findIndex(({ node }) => node.relPath === current?.relPath)
  const press = ({ relPath, isDir }: FileTreeNode, byKey = false) => {
    setCurrent({ relPath, byKey })
    if (isDir) onToggle(relPath)
    else onSelect(relPath)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const step = stepThroughTree(rows, place, event.key)
    if (!step) return
    event.preventDefault()
    if (step.press) press(step.press, true)
    if (step.to === undefined) return
    setCurrent({ relPath: rows[step.to]!.node.relPath, byKey: true })
    list.current?.scrollToIndex(step.to, { align: "nearest" })
  }
  return (
    <div
      ref={scroller}
      role="tree"
      aria-label={t("workspace.title")}
      aria-activedescendant={place < 0 ? undefined : `${id}${place}`}
      tabIndex={0}
      onKeyDown={onKeyDown}
      // Rows come and go, so the focus stays with the tree.
      onMouseDown={event => {
        event.preventDefault()
        event.currentTarget.focus({ preventScroll: true })
      }}
      className="group h-full overflow-y-auto px-[6px] py-[6px] outline-none"
    >
      <Virtualizer ref={list} data={rows} itemSize={rowPlaces.rowHeight} startMargin={rowPlaces.start}>
        {(row, index) => (
          <TreeRowView
            key={row.node.relPath}
            {...row}
            id={`${id}${index}`}
            isSelected={row.node.relPath === selected}
            isMarked={index === place && current!.byKey}
            isFresh={!row.node.isDir && isFresh(row.node)}
            onPress={() => press(row.node)}
          />
        )}
      </Virtualizer>
      {truncated && <p className="px-2 py-3 text-[12px] text-faint">{t("workspace.truncated")}</p>}
    </div>
  )
}
