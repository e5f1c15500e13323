/** What is open or folded in the transcript. */

import { createContext, useContext, useEffect, useState } from "react"
import { useExpandedOverride } from "../../chat-view/expanded-state.ts"
import type { AcpTimelineItem, AcpToolCallItem } from "../timeline/types.ts"

export const foldDelayMs = 1000

/** The session key, as a part of every fold's id: two chats may use the same item ids. */
export const FoldScope = createContext("")
export const foldId = (scope: string, id: string) => `${scope} ${id}`

export const useItemExpandedOverride = (id: string) => useExpandedOverride(foldId(useContext(FoldScope), id))

/** Milliseconds. When a tool call was first seen finished, by fold id. */
const finishedAt = new Map<string, number>()

function noteFinished(id: string): number {
  const known = finishedAt.get(id)
  if (known !== undefined) return known
  const now = Date.now()
  finishedAt.set(id, now)
  return now
}

/** Records which tool calls have finished, even outside the view, so that they don't open when they scroll into it. */
export function noteFinishedTools(scope: string, items: readonly AcpTimelineItem[]): void {
  for (const item of items) {
    if (item.kind === "tool-call" && isFinished(item)) noteFinished(foldId(scope, item.id))
  }
}

export const isFinished = ({ status }: AcpToolCallItem) => status === "completed" || status === "failed"

/**
 * Whether a tool call is running or has just finished. It then stays open for a moment, so that its end can be seen.
 */
export function useIsFresh(item: AcpToolCallItem): boolean {
  const id = foldId(useContext(FoldScope), item.id)
  const hasEnded = isFinished(item)
  const age = hasEnded ? Date.now() - noteFinished(id) : 0
  const isFresh = !item.historical && age < foldDelayMs
  const [, redraw] = useState(0)
  useEffect(() => {
    if (!hasEnded || !isFresh) return
    const timer = setTimeout(() => redraw(count => count + 1), foldDelayMs - age + 1)
    return () => clearTimeout(timer)
  })
  return isFresh
}
