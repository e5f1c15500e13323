import { Check, type LucideIcon } from "lucide-react"
import { DropdownMenu as Radix } from "radix-ui"
import { type ComponentProps, isValidElement, type ReactElement, type ReactNode } from "react"
import { cx } from "./cx.ts"
import { menuItem, menuLabel, menuPanel } from "./menu-style.ts"

interface DropdownMenuProps {
  /** The button that opens the menu. */
  trigger: ReactElement
  align?: "start" | "center" | "end"
  side?: "top" | "right" | "bottom" | "left"
  open?: boolean
  onOpenChange?: (open: boolean) => void
  /** Called when the focus is about to return to the button. `preventDefault` keeps it from doing so. */
  onCloseAutoFocus?: (event: Event) => void
  /** A length in CSS. A longer menu scrolls. */
  maxHeight?: string
  "data-testid"?: string
  /** Menu items. */
  children: ReactNode
}

export function DropdownMenu({
  trigger,
  align = "start",
  side,
  onCloseAutoFocus,
  maxHeight = "100vh",
  "data-testid": testId,
  children,
  ...state
}: DropdownMenuProps) {
  return (
    <Radix.Root {...state}>
      <Radix.Trigger asChild>{trigger}</Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          align={align}
          side={side}
          sideOffset={4}
          collisionPadding={8}
          onCloseAutoFocus={onCloseAutoFocus}
          data-testid={testId}
          style={{ maxHeight: `min(${maxHeight}, var(--radix-dropdown-menu-content-available-height))` }}
          className={cx(menuPanel, "min-w-40")}
        >
          {children}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  )
}

interface MenuItemProps extends ComponentProps<typeof Radix.Item> {
  icon?: LucideIcon | ReactElement
}

export function MenuItem({ icon: Icon, className, children, ...rest }: MenuItemProps) {
  return (
    <Radix.Item {...rest} className={cx(menuItem, className)}>
      {isValidElement(Icon) ? Icon : Icon && <Icon size={15} aria-hidden className="shrink-0 text-muted" />}
      <span className="min-w-0 flex-1 truncate">{children}</span>
    </Radix.Item>
  )
}

/** A menu item that can be on or off, whatever the others are. */
export function MenuCheckItem({ children, className, ...rest }: ComponentProps<typeof Radix.CheckboxItem>) {
  return (
    <Radix.CheckboxItem {...rest} className={cx(menuItem, "pr-7", className)}>
      <span className="min-w-0 flex-1 truncate">{children}</span>
      <Radix.ItemIndicator className="absolute right-2">
        <Check size={14} aria-hidden className="text-accent" />
      </Radix.ItemIndicator>
    </Radix.CheckboxItem>
  )
}

export function MenuSeparator() {
  return <Radix.Separator className="-mx-1 my-1 h-px bg-line" />
}

export function MenuLabel({ children }: { children: ReactNode }) {
  return <Radix.Label className={menuLabel}>{children}</Radix.Label>
}
