import { startTransition, useEffect, useMemo, useState } from "react"

const screenful = 20
const step = 60

/** The first screenful at once and the others bit by bit: hundreds of rows in one go would hold up the page. */
export function useGrowingRows<Row>(rows: readonly Row[]): readonly Row[] {
  const [count, setCount] = useState(screenful)
  const most = Math.max(screenful, rows.length)
  // After a search that found little, the others come back bit by bit too.
  if (count > most) setCount(most)
  useEffect(() => {
    if (count < most) startTransition(() => setCount(Math.min(count + step, most)))
  }, [count, most])
  return useMemo(() => rows.slice(0, count), [rows, count])
}
