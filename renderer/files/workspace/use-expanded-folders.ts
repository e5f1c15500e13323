import { useState } from "react"
import type { FileTreeNode } from "../../../common/file-refs.ts"

/** Stores which folders are expanded. Initially, these are the top-level folders of the first tree. */
export function useExpandedFolders(root: FileTreeNode | undefined) {
  const [expanded, setExpanded] = useState<ReadonlySet<string>>()
  if (root && !expanded) {
    setExpanded(new Set(root.children?.filter(({ isDir }) => isDir).map(({ relPath }) => relPath)))
  }
  return {
    expanded: expanded ?? new Set<string>(),
    toggle: (folder: string) =>
      setExpanded(before => {
        const next = new Set(before)
        if (!next.delete(folder)) next.add(folder)
        return next
      }),
  }
}
