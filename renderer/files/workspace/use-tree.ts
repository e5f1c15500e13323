import { useEffect, useState } from "react"
import type { FileTreeNode } from "../../../common/file-refs.ts"
import type { TreeOptions } from "../../../common/host/files.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"

interface TreeRequest {
  root: string
  showsHidden: boolean
  /** How often the user has requested a reload. */
  reloadCount: number
  /** A new value of one of these two reloads the tree in the background: `isLoading` stays false. */
  runStartedAt: unknown
  refreshSignal: unknown
}

interface LoadedTree {
  root?: FileTreeNode
  truncated?: boolean
  error?: string
}

/** Files and folders. The maximum that the host allows. */
export const maxEntries = 50_000

/**
 * Loads a folder's tree. If the host's default limit has truncated it, loads it again with the highest limit:
 * otherwise, one large folder could hide those after it.
 */
async function loadTree(root: string, includeHidden: boolean): Promise<LoadedTree> {
  const requestTree = (options?: TreeOptions) => hostApi.files.listTree(root, { includeHidden, ...options })
  const first = await requestTree()
  const response = first.ok && first.truncated ? await requestTree({ maxNodes: maxEntries }) : first
  return response.ok ? response : { error: response.error }
}

/** Returns a folder's tree. During a reload, the old one stays. */
export function useTree({ root, showsHidden, reloadCount, runStartedAt, refreshSignal }: TreeRequest) {
  const [last, setLast] = useState<{ root: string; requestKey: string; tree: LoadedTree }>()
  const requestKey = JSON.stringify([root, showsHidden, reloadCount])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the last two only trigger a reload.
  useEffect(() => {
    if (!root) return
    let isCurrent = true
    const show = (tree: LoadedTree) => isCurrent && setLast({ root, requestKey, tree })
    loadTree(root, showsHidden).then(show, error => show({ error: errorMessage(error) }))
    return () => {
      isCurrent = false
    }
  }, [root, showsHidden, requestKey, runStartedAt, refreshSignal])
  return {
    tree: last?.root === root ? last.tree : undefined,
    isLoading: root !== "" && last?.requestKey !== requestKey,
  }
}
