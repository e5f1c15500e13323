import type { LucideIcon } from "lucide-react"
import { ToggleGroup as Radix } from "radix-ui"

interface ToggleButtonsProps<T extends string> {
  options: readonly { value: T; label: string; icon?: LucideIcon; testId?: string }[]
  value: T
  onChange: (value: T) => void
  disabled?: boolean
  "aria-label"?: string
  "aria-labelledby"?: string
  /** Each button's test id is this one, followed by the button's value. */
  "data-testid"?: string
}

/** A few options side by side, of which one is selected. */
export function ToggleButtons<T extends string>({ options, onChange, ...rest }: ToggleButtonsProps<T>) {
  return (
    <Radix.Root
      {...rest}
      type="single"
      onValueChange={value => value && onChange(value as T)}
      className="inline-flex flex-wrap gap-0.5 rounded-lg border border-line bg-sidebar p-0.5"
    >
      {options.map(({ value, label, icon: Icon, testId }) => (
        <Radix.Item
          key={value}
          value={value}
          data-testid={testId ?? (rest["data-testid"] && `${rest["data-testid"]}-${value}`)}
          className="inline-flex h-[24px] items-center gap-1.5 rounded-md px-2.5 text-[13px] text-muted transition-colors select-none enabled:hover:text-ink disabled:opacity-45 data-[state=off]:enabled:hover:bg-hover data-[state=off]:enabled:active:bg-press data-[state=on]:bg-surface data-[state=on]:text-ink data-[state=on]:shadow-[0_0_0_1px_var(--line)]"
        >
          {Icon && <Icon size={14} aria-hidden />}
          {label}
        </Radix.Item>
      ))}
    </Radix.Root>
  )
}
