import { useEffect, useState } from "react"
import type { FileTreeNode } from "../../../common/file-refs.ts"
import type { TreeOptions } from "../../../common/host/files.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"

interface TreeRequest {
  root: string
  showsHidden: boolean
  /** How often the user has asked for what is new. */
  reloads: number
  /** Another value of these loads the tree again, without a sign of it. */
  runStartedAt: unknown
  refreshSignal: unknown
}

interface LoadedTree {
  root?: FileTreeNode
  truncated?: boolean
  error?: string
}

/** As many as the host gives. */
export const mostEntries = 50_000

/** The host stops early unless it is told otherwise, and one large folder would then hide what comes after it. */
async function loadTree(root: string, includeHidden: boolean): Promise<LoadedTree> {
  const ask = (options?: TreeOptions) => hostApi.files.listTree(root, { includeHidden, ...options })
  const first = await ask()
  const answer = first.ok && first.truncated ? await ask({ maxNodes: mostEntries }) : first
  return answer.ok ? answer : { error: answer.error }
}

/** A folder's tree. While it loads again, the old one stays. */
export function useTree({ root, showsHidden, reloads, runStartedAt, refreshSignal }: TreeRequest) {
  const [last, setLast] = useState<{ root: string; wish: string; tree: LoadedTree }>()
  const wish = JSON.stringify([root, showsHidden, reloads])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the last two only say that it is time.
  useEffect(() => {
    if (!root) return
    let isCurrent = true
    const show = (tree: LoadedTree) => isCurrent && setLast({ root, wish, tree })
    loadTree(root, showsHidden).then(show, error => show({ error: errorMessage(error) }))
    return () => {
      isCurrent = false
    }
  }, [root, showsHidden, wish, runStartedAt, refreshSignal])
  return { tree: last?.root === root ? last.tree : undefined, isLoading: root !== "" && last?.wish !== wish }
}
