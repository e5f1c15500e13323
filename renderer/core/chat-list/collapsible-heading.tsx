import { ChevronRight } from "lucide-react"
import type { ReactNode } from "react"
import { cx } from "../../ui/cx.ts"

interface CollapsibleHeadingProps {
  open: boolean
  onToggle: () => void
  children: ReactNode
  className: string
  "data-testid": string
}

/** A heading of the history list, which collapses and expands the part below it. */
export function CollapsibleHeading({
  open,
  onToggle,
  children,
  className,
  ...rest
}: CollapsibleHeadingProps) {
  return (
    <button
      {...rest}
      type="button"
      tabIndex={-1}
      aria-expanded={open}
      onClick={onToggle}
      className={cx(
        "flex min-w-0 flex-1 items-center rounded-lg px-[9px] text-left -outline-offset-2 hover:bg-hover active:bg-press",
        className,
      )}
    >
      <ChevronRight
        size={12}
        aria-hidden
        className={cx("shrink-0 transition-transform duration-100", open && "rotate-90")}
      />
      {children}
    </button>
  )
}
