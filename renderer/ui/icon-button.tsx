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
    <Tooltip isName label={label}>
      <Button {...rest} variant={variant} size={small ? "icon-sm" : "icon"} aria-label={label}>
        <Icon size={small ? 14 : 16} aria-hidden />
      </Button>
    </Tooltip>
  )
}
