import { ChevronDown, type LucideIcon } from "lucide-react"
import type { ReactNode } from "react"
import { Button, type ButtonProps } from "../../../ui/button.tsx"
import { cx } from "../../../ui/cx.ts"
import { Spinner } from "../../../ui/spinner.tsx"

interface PickerButtonProps extends Omit<ButtonProps, "busy"> {
  icon?: LucideIcon
  children: ReactNode
  /** Whether a new choice is being applied. */
  switching?: boolean
}

interface FixedChoiceProps {
  icon?: LucideIcon
  title?: string
  children: ReactNode
}

/** Shows the chosen value in place of the button if there is nothing to choose. */
export const FixedChoice = ({ icon: Icon, title, children }: FixedChoiceProps) => (
  <span
    title={title}
    className={cx(
      "flex h-[27px] min-w-0 items-center gap-1.5 pr-[25px] pl-1.5 text-[13px] text-muted",
      Icon && "narrow:pr-1.5",
    )}
  >
    {Icon && <Icon size={14} aria-hidden className="shrink-0" />}
    <span className={cx("max-w-[220px] truncate", Icon && "narrow:sr-only")}>{children}</span>
  </span>
)

/** A button that opens one of the composer's menus and shows the chosen value, or only its icon in a narrow chat. */
export function PickerButton({ icon: Icon, switching, className, children, ...rest }: PickerButtonProps) {
  return (
    <Button
      {...rest}
      variant="ghost"
      size="sm"
      className={cx("min-w-0 shrink! px-1.5! font-normal!", className)}
    >
      {switching ? <Spinner /> : Icon && <Icon size={14} aria-hidden className="shrink-0" />}
      <span className={cx("max-w-[220px] min-w-0 truncate", Icon && "narrow:sr-only")}>{children}</span>
      <ChevronDown size={13} aria-hidden className={cx("shrink-0 text-faint", Icon && "narrow:hidden")} />
    </Button>
  )
}
