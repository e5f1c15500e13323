import { RadioGroup as Radix } from "radix-ui"
import type { ReactNode } from "react"
import { cx } from "./cx.ts"

export interface ChoiceCardsProps<T extends string> {
  options: readonly { value: T; label: ReactNode; description?: ReactNode; disabled?: boolean }[]
  value: T | null
  onChange: (value: T) => void
  /** Sets the columns, as with "grid-cols-2". */
  className?: string
  "aria-label"?: string
  "aria-labelledby"?: string
  /** Each card's test id is this one, followed by the card's value. */
  "data-testid"?: string
}

/** Options of which one is selected, for texts that are too long for `ToggleButtons`. */
export function ChoiceCards<T extends string>({
  options,
  onChange,
  className,
  ...rest
}: ChoiceCardsProps<T>) {
  return (
    <Radix.Root
      {...rest}
      onValueChange={value => onChange(value as T)}
      className={cx("grid gap-2", className)}
    >
      {options.map(({ value, label, description, disabled }) => (
        <Radix.Item
          key={value}
          value={value}
          disabled={disabled}
          data-testid={rest["data-testid"] && `${rest["data-testid"]}-${value}`}
          className="min-h-[36px] rounded-lg border border-line px-2.5 py-1.5 text-left text-[13px] transition-colors enabled:data-[state=unchecked]:hover:border-line-strong enabled:data-[state=unchecked]:hover:bg-hover disabled:opacity-45 data-[state=checked]:border-accent data-[state=checked]:bg-accent-soft"
        >
          <span className={cx("block", Boolean(description) && "text-[14px] font-medium")}>{label}</span>
          {description && <span className="block text-muted">{description}</span>}
        </Radix.Item>
      ))}
    </Radix.Root>
  )
}
