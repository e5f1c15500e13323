import { useEffect, useMemo, useRef, useState } from "react"
import { expandedOverrides } from "../../chat-view/expanded-state.ts"
import type { ToolCallGroup } from "../timeline/tool-groups.ts"
import type { AcpToolCallItem } from "../timeline/types.ts"
import { foldDelayMs, foldId } from "./folds.ts"

interface WaitingFold {
  items: readonly AcpToolCallItem[]
  timer: ReturnType<typeof setTimeout>
}

/**
 * Returns a function that decides whether a group of tool calls is folded. A group that was seen open folds
 * `foldDelayMs` after its last change. What the user has opened or folded stays so.
 */
export function useGroupFolds(scope: string) {
  const overrides = expandedOverrides()
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set())
  const seenOpen = useRef(new Set<string>())
  const waiting = useRef(new Map<string, WaitingFold>())
  /** The open groups that are due to fold, as of the last rendering. */
  const due = useRef(new Map<string, ToolCallGroup>())

  const isGroupFolded = useMemo(() => {
    due.current = new Map()
    return (group: ToolCallGroup, foldsByDefault: boolean) => {
      const { items } = group
      const id = foldId(scope, group.id)
      const override = overrides[id]
      if (override !== undefined) return !override
      if (folded.has(id) || items.every(item => item.historical)) return true
      if (foldsByDefault && !seenOpen.current.has(id)) return true
      seenOpen.current.add(id)
      if (foldsByDefault) due.current.set(id, group)
      else due.current.delete(id)
      return false
    }
  }, [scope, overrides, folded])

  useEffect(() => {
    const timers = waiting.current
    for (const [id, { items, timer }] of timers) {
      if (due.current.get(id)?.items === items) continue
      clearTimeout(timer)
      timers.delete(id)
    }
    for (const [id, { items }] of due.current) {
      if (timers.has(id)) continue
      const fold = () => setFolded(ids => new Set(ids).add(id))
      timers.set(id, { items, timer: setTimeout(fold, foldDelayMs) })
    }
  })
  useEffect(() => {
    const timers = waiting.current
    return () => {
      for (const { timer } of timers.values()) clearTimeout(timer)
      timers.clear()
    }
  }, [])
  return isGroupFolded
}
