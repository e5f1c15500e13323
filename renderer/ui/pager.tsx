import type { ReactNode } from "react"
import { Button } from "./button.tsx"

export interface PagerProps {
  /** The total number of entries. */
  count: ReactNode
  /** For example "Page 1 of 2". */
  position: ReactNode
  previous: string
  next: string
  /** This and `onNext` are undefined if there is no such page. */
  onPrevious?: () => void
  onNext?: () => void
  /** More controls, such as the size of a page. */
  children?: ReactNode
}

/** The buttons below a long table that lead from page to page. */
export function Pager({ count, position, previous, next, onPrevious, onNext, children }: PagerProps) {
  return (
    <footer className="flex flex-wrap items-center gap-x-3 gap-y-2 py-[7px] pr-[3px] pl-3.5 text-[13px] text-muted">
      <span className="tabular-nums">{count}</span>
      {children}
      <span className="flex-1" />
      <span className="flex items-center gap-1">
        <Button variant="ghost" size="sm" disabled={!onPrevious} onClick={onPrevious}>
          {previous}
        </Button>
        <span className="tabular-nums" aria-live="polite">
          {position}
        </span>
        <Button variant="ghost" size="sm" disabled={!onNext} onClick={onNext}>
          {next}
        </Button>
      </span>
    </footer>
  )
}
