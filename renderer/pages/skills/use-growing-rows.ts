import { startTransition, useEffect, useMemo, useState } from "react"

const screenful = 20
const step = 60

/**
 * Returns a screenful of rows first, and adds the others in batches: rendering hundreds at once would block the page.
 */
export function useGrowingRows<Row>(rows: readonly Row[]): readonly Row[] {
  const [count, setCount] = useState(screenful)
  const most = Math.max(screenful, rows.length)
  // If a search has found few rows, the others return in batches, too.
  if (count > most) setCount(most)
  useEffect(() => {
    if (count < most) startTransition(() => setCount(Math.min(count + step, most)))
  }, [count, most])
  return useMemo(() => rows.slice(0, count), [rows, count])
}
