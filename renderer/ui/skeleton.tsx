import { cx } from "./cx.ts"

/** A placeholder for something that is still loading. The caller sets its size. */
export function Skeleton({ className }: { className?: string }) {
  return <span aria-hidden className={cx("block animate-pulse rounded-md bg-hover", className)} />
}
