import { Tabs as Radix } from "radix-ui"
import type { ReactNode } from "react"

export interface TabsProps<T extends string> {
  tabs: readonly { value: T; label: string; content: ReactNode }[]
  value: T
  onChange: (value: T) => void
  "aria-label": string
}

/** Tabs, whose content fills the available height. */
export function Tabs<T extends string>({ tabs, value, onChange, ...rest }: TabsProps<T>) {
  return (
    <Radix.Root
      value={value}
      onValueChange={next => onChange(next as T)}
      className="flex h-full min-h-0 flex-col"
    >
      <div className="flex h-[39px] shrink-0 items-center gap-2 border-b border-line pr-[6px] pl-[12px]">
        <Radix.List {...rest} className="flex h-full min-w-0 flex-1 gap-[18px]">
          {tabs.map(tab => (
            <Radix.Trigger
              key={tab.value}
              value={tab.value}
              className="relative h-full truncate text-[13px] font-medium text-muted -outline-offset-2 transition-colors hover:text-ink data-[state=active]:text-ink data-[state=active]:after:absolute data-[state=active]:after:inset-x-0 data-[state=active]:after:bottom-0 data-[state=active]:after:h-[2px] data-[state=active]:after:bg-accent"
            >
              {tab.label}
            </Radix.Trigger>
          ))}
        </Radix.List>
      </div>
      {tabs.map(tab => (
        <Radix.Content
          key={tab.value}
          value={tab.value}
          className="min-h-0 flex-1 overflow-y-auto -outline-offset-2"
        >
          {tab.content}
        </Radix.Content>
      ))}
    </Radix.Root>
  )
}
