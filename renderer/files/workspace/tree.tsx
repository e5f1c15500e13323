import { useRef } from "react"
import { useTranslation } from "react-i18next"
import { Virtualizer } from "virtua"
import type { FileTreeNode } from "../../../common/file-refs.ts"
import { TreeRowView } from "./tree-row.tsx"
import { useStableRows } from "./use-stable-rows.ts"
import { maxEntries } from "./use-tree.ts"
import { useTreeKeys } from "./use-tree-keys.ts"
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

/** Shows the rows of a tree. There can be thousands, so only the visible ones are rendered. */
export function Tree({ rows, truncated, selected, isFresh, onToggle, onSelect }: TreeProps) {
  const { t, i18n } = useTranslation("chat")
  const scroller = useRef<HTMLDivElement>(null)
  useStableRows(scroller, rows, rowPlaces)
  const { list, treeProps, rowProps } = useTreeKeys(rows, ({ relPath, isDir }) =>
    isDir ? onToggle(relPath) : onSelect(relPath),
  )
  return (
    <div
      ref={scroller}
      {...treeProps}
      role="tree"
      aria-label={t("workspace.title")}
      className="group h-full overflow-y-auto px-[6px] py-[6px] outline-none"
    >
      <Virtualizer ref={list} data={rows} itemSize={rowPlaces.rowHeight} startMargin={rowPlaces.start}>
        {(row, index) => (
          <TreeRowView
            key={row.node.relPath}
            {...row}
            {...rowProps(row, index)}
            isSelected={row.node.relPath === selected}
            isFresh={!row.node.isDir && isFresh(row.node)}
          />
        )}
      </Virtualizer>
      {truncated && (
        <p className="px-2 py-3 text-[12px] text-faint">
          {t("workspace.tooLarge", { entries: maxEntries.toLocaleString(i18n.language) })}
        </p>
      )}
    </div>
  )
}
