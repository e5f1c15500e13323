import type { ReactElement, ReactNode } from "react"
import { DropdownMenu, MenuLabel } from "../../../ui/dropdown-menu.tsx"
import { focusComposer } from "../composer-focus.ts"

interface PickerMenuProps {
  /** The button that opens the menu. */
  trigger: ReactElement
  title?: string
  onOpen?: () => void
  children: ReactNode
}

/** A menu of the composer. However it closes, the input gets the focus. */
export function PickerMenu({ trigger, title, onOpen, children }: PickerMenuProps) {
  return (
    <DropdownMenu
      trigger={trigger}
      side="top"
      onOpenChange={isOpen => isOpen && onOpen?.()}
      onCloseAutoFocus={event => {
        event.preventDefault()
        focusComposer()
      }}
    >
      {title && <MenuLabel>{title}</MenuLabel>}
      {children}
    </DropdownMenu>
  )
}
