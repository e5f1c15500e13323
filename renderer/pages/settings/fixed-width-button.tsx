import type { LucideIcon } from "lucide-react"
import type { ReactNode } from "react"
import { Button, type ButtonProps } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import { Spinner } from "../../ui/spinner.tsx"

interface FixedWidthButtonProps extends Omit<ButtonProps, "busy" | "variant" | "size"> {
  icon?: LucideIcon
  isWorking: boolean
  /** The text while `isWorking` is set. The button then ignores clicks, but keeps the focus. */
  work: string
}

/**
 * A button that is always wide enough for both of its texts, so that the layout doesn't shift when its work starts or
 * ends.
 */
export function FixedWidthButton({
  icon: Icon,
  isWorking,
  work,
  children,
  onClick,
  ...rest
}: FixedWidthButtonProps) {
  return (
    <Button
      {...rest}
      variant="outline"
      size="sm"
      aria-disabled={isWorking || undefined}
      onClick={event => (isWorking ? event.preventDefault() : onClick?.(event))}
    >
      <span className="grid">
        <Face isShown={!isWorking}>
          {Icon && <Icon size={14} aria-hidden />}
          {children}
        </Face>
        <Face isShown={isWorking}>
          {isWorking ? <Spinner /> : <span className="size-3.5" />}
          {work}
        </Face>
      </span>
    </Button>
  )
}

const Face = ({ isShown, children }: { isShown: boolean; children: ReactNode }) => (
  <span
    className={cx(
      "col-start-1 row-start-1 inline-flex items-center justify-center gap-1.5",
      !isShown && "invisible",
    )}
  >
    {children}
  </span>
)
