import { cx } from "./cx.ts"

/** Holds the place of something that is still loading; its size comes from the caller. */
export function Skeleton({ className }: { className?: string }) {
  return <span aria-hidden className={cx("block animate-pulse rounded-md bg-hover", className)} />
}
