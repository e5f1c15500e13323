import { cx } from "../../ui/cx.ts"

/** The icon of the credit unit. */
export const Coin = ({ className = "size-[28px] text-[13px]" }: { className?: string }) => (
  <span
    aria-hidden
    className={cx(
      "flex shrink-0 items-center justify-center rounded-full bg-[linear-gradient(135deg,#e74c3c,#9b59b6,#3498db)] font-semibold text-white",
      className,
    )}
  >
    O
  </span>
)
