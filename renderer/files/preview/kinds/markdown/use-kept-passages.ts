import { type RefObject, useMemo } from "react"
import { useKeptRows } from "../../../../ui/virtual-list/use-kept-rows.ts"
import { passageKey } from "./passage-rows.tsx"

/**
 * Returns the passages that must stay rendered while they are out of view, since they contain the focus or a part of
 * the selection.
 */
export function useKeptPassages(list: RefObject<HTMLElement | null>, count: number): number[] {
  const rows = useMemo(
    () => Array.from({ length: count }, (_, index) => ({ key: passageKey(index) })),
    [count],
  )
  return useKeptRows(list, rows)
}
