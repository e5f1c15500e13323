import { Tooltip as Radix, Slot } from "radix-ui"
import type { ComponentProps, ReactElement, ReactNode } from "react"

/** Has to be around all tooltips, once for the whole page. */
export function TooltipProvider({ children }: { children: ReactNode }) {
  return (
    <Radix.Provider delayDuration={300} disableHoverableContent>
      {children}
    </Radix.Provider>
  )
}

interface TooltipProps {
  label: ReactNode
  /** Set if the label repeats the element's name. Otherwise, a screen reader would read the same words three times. */
  isName?: boolean
  side?: "top" | "right" | "bottom" | "left"
  /** By default, the tooltip shows while the element is hovered or has the focus. */
  open?: boolean
  /** The single element that the tooltip is about. */
  children: ReactElement
}

export function Tooltip({ label, isName, side = "top", open, children }: TooltipProps) {
  return (
    <Radix.Root open={open}>
      <Radix.Trigger asChild>{isName ? <Undescribed>{children}</Undescribed> : children}</Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          side={side}
          sideOffset={5}
          collisionPadding={8}
          className="z-120 max-w-72 animate-fade-in rounded-md bg-ink px-2 py-1 text-[12px] text-canvas shadow-card select-none"
        >
          {label}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  )
}

const Undescribed = ({ "aria-describedby": _, ...rest }: ComponentProps<typeof Slot.Root>) => (
  <Slot.Root {...rest} />
)
