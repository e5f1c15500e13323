import type { FileTreeNode } from "../../../common/file-refs.ts"
import type { TreeRow } from "./visible-rows.ts"

interface TreeKeyAction {
  /** The index of the row to move to. */
  to?: number
  /** The folder to expand or collapse, or the file to show. */
  press?: FileTreeNode
}

/** Returns what a key does in a tree, or undefined for a key that the tree doesn't use. */
export function treeKeyAction(rows: TreeRow[], rowIndex: number, key: string): TreeKeyAction | undefined {
  const last = rows.length - 1
  if (last < 0) return undefined
  const row = rows[rowIndex]
  switch (key) {
    case "ArrowDown":
      return { to: Math.min(last, rowIndex + 1) }
    case "ArrowUp":
      return { to: Math.max(0, rowIndex - 1) }
    case "Home":
      return { to: 0 }
    case "End":
      return { to: last }
  }
  if (!row) return undefined
  const isClosed = row.node.isDir && !row.isExpanded
  switch (key) {
    case "Enter":
    case " ":
      return { press: row.node }
    case "ArrowRight":
      if (isClosed) return { press: row.node }
      return row.node.children?.length ? { to: rowIndex + 1 } : {}
    case "ArrowLeft": {
      if (row.isExpanded) return { press: row.node }
      const parent = rows.findLastIndex(({ depth }, index) => index < rowIndex && depth < row.depth)
      return parent < 0 ? {} : { to: parent }
    }
  }
  return undefined
}
