import { Button, type ButtonProps } from "./button.tsx"
import { cx } from "./cx.ts"

export interface FilterButtonProps extends Omit<ButtonProps, "variant" | "onClick" | "onChange"> {
  chosen: boolean
  onChange: (chosen: boolean) => void
}

/** A button that filters a list while it is pressed. */
export const FilterButton = ({ chosen, onChange, className, ...rest }: FilterButtonProps) => (
  <Button
    {...rest}
    variant="outline"
    aria-pressed={chosen}
    onClick={() => onChange(!chosen)}
    className={cx(
      "font-normal!",
      chosen ? "border-accent! bg-accent-soft! text-accent!" : "text-muted!",
      className,
    )}
  />
)
