import type { LucideIcon } from "lucide-react"
import type { ComponentProps, ReactNode } from "react"
import { cx } from "./cx.ts"

/** The frame that text fields and selects share. */
export const fieldFrame =
  "scroll-my-[40px] rounded-lg border border-line bg-surface text-[14px] text-ink transition-colors not-aria-invalid:enabled:hover:border-line-strong focus-visible:border-accent focus-visible:-outline-offset-1 aria-invalid:border-danger aria-invalid:focus-visible:outline-danger disabled:opacity-45"

export interface InputProps extends ComponentProps<"input"> {
  icon?: LucideIcon
  invalid?: boolean
  /** A small button at the end of the field. */
  end?: ReactNode
}

export function Input({ icon: Icon, invalid, end, className, ...rest }: InputProps) {
  return (
    <span className={cx("relative inline-flex w-full items-center", className)}>
      {Icon && <Icon size={15} aria-hidden className="pointer-events-none absolute left-2.5 text-faint" />}
      <input
        type="text"
        {...rest}
        aria-invalid={invalid || undefined}
        className={cx(
          fieldFrame,
          "h-[30px] w-full [unicode-bidi:plaintext] placeholder:text-faint",
          Icon ? "pl-8" : "pl-2.5",
          end ? "pr-8" : "pr-2.5",
        )}
      />
      {end && <span className="absolute right-1 flex">{end}</span>}
    </span>
  )
}

export interface TextareaProps extends ComponentProps<"textarea"> {
  invalid?: boolean
}

export function Textarea({ invalid, className, ...rest }: TextareaProps) {
  return (
    <textarea
      rows={3}
      {...rest}
      aria-invalid={invalid || undefined}
      className={cx(
        fieldFrame,
        "block w-full resize-y px-2.5 py-1.5 [unicode-bidi:plaintext] placeholder:text-faint",
        className,
      )}
    />
  )
}
