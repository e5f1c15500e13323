import { Check } from "lucide-react"
import { Checkbox as Radix } from "radix-ui"
import { type ReactNode, useId } from "react"

export interface CheckboxProps {
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
  /** The label, which can be clicked as well. */
  children: ReactNode
}

export function Checkbox({ onChange, children, ...rest }: CheckboxProps) {
  const id = useId()
  return (
    <div className="flex items-start gap-2">
      <Radix.Root
        {...rest}
        id={id}
        onCheckedChange={checked => onChange(checked === true)}
        className="mt-[3px] flex size-[15px] shrink-0 items-center justify-center rounded-[4px] border border-line-strong bg-surface text-accent-ink transition-colors enabled:hover:border-faint disabled:opacity-45 data-[state=checked]:border-accent data-[state=checked]:bg-accent enabled:hover:data-[state=checked]:bg-accent-hover"
      >
        <Radix.Indicator>
          <Check size={12} strokeWidth={3} aria-hidden />
        </Radix.Indicator>
      </Radix.Root>
      <label htmlFor={id} className="min-w-0 select-none wrap-anywhere">
        {children}
      </label>
    </div>
  )
}
