import { useEffect, useState } from "react"
import type { FileTreeNode } from "../../../common/file-refs.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"

interface TreeRequest {
  root: string
  showsHidden: boolean
  /** Each change of these loads the tree again. */
  reloads: number
  runStartedAt: unknown
  refreshSignal: unknown
}

interface LoadedTree {
  root?: FileTreeNode
  truncated?: boolean
  error?: string
}

/** A folder's tree. While it loads again, the old one stays. */
export function useTree({ root, showsHidden, reloads, runStartedAt, refreshSignal }: TreeRequest) {
  const [last, setLast] = useState<{ of: string; tree: LoadedTree }>()
  const [isLoading, setLoading] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the last three only say that it is time.
  useEffect(() => {
    if (!root) return
    let isCurrent = true
    const show = (tree: LoadedTree) => {
      if (!isCurrent) return
      setLast({ of: root, tree })
      setLoading(false)
    }
    setLoading(true)
    hostApi.files.listTree(root, { includeHidden: showsHidden }).then(
      answer => show(answer.ok ? answer : { error: answer.error }),
      error => show({ error: errorMessage(error) }),
    )
    return () => {
      isCurrent = false
    }
  }, [root, showsHidden, reloads, runStartedAt, refreshSignal])
  return { tree: last?.of === root ? last.tree : undefined, isLoading }
}
