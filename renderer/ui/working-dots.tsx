import { useEffect, useState } from "react"
import { cx } from "./cx.ts"

/** Shows that something is in progress, perhaps for long. A CSS animation would redraw the window 60 times a second. */
export function WorkingDots() {
  const [lit, setLit] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => setLit(dot => (dot + 1) % 3), 500)
    return () => clearInterval(timer)
  }, [])
  return (
    <span aria-hidden className="inline-flex gap-[3px]">
      {[0, 1, 2].map(dot => (
        <span key={dot} className={cx("size-1 rounded-full bg-current", dot !== lit && "opacity-40")} />
      ))}
    </span>
  )
}
