import type { FileTreeNode } from "../../../common/file-refs.ts"

export interface TreeRow {
  node: FileTreeNode
  /** 0 for the entries that are directly in the root. */
  depth: number
  isExpanded: boolean
}

/** Returns the rows of a tree from top to bottom, without the content of collapsed folders. */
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
