import { type RefObject, useMemo } from "react"
import { useKeptRows } from "../../../../ui/virtual-list/use-kept-rows.ts"
import { passageKey } from "./passage-rows.tsx"

/** The passages that stay in the page while they are out of view. */
export function useKeptPassages(list: RefObject<HTMLElement | null>, count: number): number[] {
  const rows = useMemo(
    () => Array.from({ length: count }, (_, index) => ({ key: passageKey(index) })),
    [count],
  )
  return useKeptRows(list, rows)
}
