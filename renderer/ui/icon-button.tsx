import type { LucideIcon } from "lucide-react"
import { Button, type ButtonProps } from "./button.tsx"
import { Tooltip } from "./tooltip.tsx"

export interface IconButtonProps extends Omit<ButtonProps, "size" | "children"> {
  icon: LucideIcon
  /** Accessible name and tooltip. */
  label: string
  small?: boolean
}

export function IconButton({ icon: Icon, label, small, variant = "ghost", ...rest }: IconButtonProps) {
  return (
    <Tooltip label={label}>
      <Undescribed {...rest} variant={variant} size={small ? "icon-sm" : "icon"} aria-label={label}>
        <Icon size={small ? 14 : 16} aria-hidden />
      </Undescribed>
    </Tooltip>
  )
}

/** The tooltip repeats the name: described by it, a screen reader says the same words three times. */
const Undescribed = ({ "aria-describedby": _, ...rest }: ButtonProps) => <Button {...rest} />
