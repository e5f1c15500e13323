import { startTransition, useEffect, useMemo, useState } from "react"

const screenful = 20
const batchSize = 60

/**
 * Returns a screenful of rows first, and adds the others in batches: rendering hundreds at once would block the page.
 */
export function useGrowingRows<Row>(rows: readonly Row[]): readonly Row[] {
  const [count, setCount] = useState(screenful)
  const maxCount = Math.max(screenful, rows.length)
  // If a search has found few rows, the others return in batches, too.
  if (count > maxCount) setCount(maxCount)
  useEffect(() => {
    if (count < maxCount) startTransition(() => setCount(Math.min(count + batchSize, maxCount)))
  }, [count, maxCount])
  return useMemo(() => rows.slice(0, count), [rows, count])
}
