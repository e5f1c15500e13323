import type { ComponentProps } from "react"
import { cx } from "./cx.ts"
import { Spinner } from "./spinner.tsx"

const variants = {
  primary:
    "border-transparent bg-accent text-accent-ink enabled:hover:bg-accent-hover enabled:active:bg-accent-press",
  outline:
    "border-line bg-surface text-ink enabled:hover:border-line-strong enabled:hover:bg-hover enabled:active:bg-press",
  ghost:
    "border-transparent text-muted enabled:hover:bg-hover enabled:hover:text-ink enabled:active:bg-press data-[state=open]:bg-hover",
  danger:
    "border-transparent bg-danger text-accent-ink enabled:hover:bg-danger-hover enabled:active:bg-danger-press",
}

const sizes = {
  md: "h-[30px] px-3 text-[14px]",
  sm: "h-[27px] px-2.5 text-[13px]",
  icon: "size-[28px]",
  "icon-sm": "size-[22px]",
}

export interface ButtonProps extends ComponentProps<"button"> {
  variant?: keyof typeof variants
  size?: keyof typeof sizes
  /** The button's action is still in progress. It shows a spinner and ignores clicks, but keeps the focus. */
  busy?: boolean
}

export function Button({
  variant = "primary",
  size = "md",
  busy = false,
  className,
  children,
  onClick,
  ...rest
}: ButtonProps) {
  return (
    <button
      type="button"
      aria-busy={busy || undefined}
      aria-disabled={busy || undefined}
      {...rest}
      onClick={event => (busy ? event.preventDefault() : onClick?.(event))}
      className={cx(
        "relative inline-flex shrink-0 items-center justify-center rounded-lg border font-medium whitespace-nowrap transition-colors select-none disabled:opacity-45",
        variants[variant],
        sizes[size],
        busy && "pointer-events-none",
        className,
      )}
    >
      <span className={cx("inline-flex min-w-0 items-center gap-1.5", busy && "opacity-0")}>{children}</span>
      {busy && <Spinner className="absolute" />}
    </button>
  )
}
