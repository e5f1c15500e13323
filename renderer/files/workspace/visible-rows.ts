import type { FileTreeNode } from "../../../common/file-refs.ts"

export interface TreeRow {
  node: FileTreeNode
  /** What lies directly in the root has none. */
  depth: number
  isExpanded: boolean
}

/** The tree's rows from top to bottom, without what lies in closed folders. */
export function visibleRows(folder: FileTreeNode, expanded: ReadonlySet<string>, depth = 0): TreeRow[] {
  return (folder.children ?? []).flatMap(node => {
    const isExpanded = node.isDir && expanded.has(node.relPath)
    const row = { node, depth, isExpanded }
    return isExpanded ? [row, ...visibleRows(node, expanded, depth + 1)] : [row]
  })
}

export function findNode(folder: FileTreeNode, relPath: string): FileTreeNode | undefined {
  for (const node of folder.children ?? []) {
    if (node.relPath === relPath) return node
    const found = relPath.startsWith(`${node.relPath}/`) ? findNode(node, relPath) : undefined
    if (found) return found
  }
  return undefined
}
