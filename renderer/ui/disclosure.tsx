import { ChevronRight } from "lucide-react"
import { Collapsible as Radix } from "radix-ui"
import { type ReactNode, useState } from "react"

export interface DisclosureProps {
  label: ReactNode
  /** Set if something in it must be seen, such as an error. */
  forceOpen?: boolean
  children: ReactNode
}

/** Collapses what few people need. */
export function Disclosure({ label, forceOpen = false, children }: DisclosureProps) {
  const [isOpen, setOpen] = useState(false)
  // It stays open while the user corrects the error.
  if (forceOpen && !isOpen) setOpen(true)
  return (
    <Radix.Root open={isOpen} onOpenChange={setOpen}>
      <Radix.Trigger className="group -ml-1 flex items-center gap-1 rounded-md text-[13px] text-muted hover:text-ink">
        <ChevronRight size={14} aria-hidden className="group-data-[state=open]:rotate-90" />
        {label}
      </Radix.Trigger>
      <Radix.Content className="animate-fade-in pt-3">{children}</Radix.Content>
    </Radix.Root>
  )
}
