import { Check, ChevronDown } from "lucide-react"
import { Select as Radix } from "radix-ui"
import type { ReactNode } from "react"
import { cx } from "./cx.ts"
import { fieldFrame } from "./input.tsx"
import { menuItem, menuLabel, menuPanel } from "./menu-style.ts"
import { Spinner } from "./spinner.tsx"

export interface SelectOption<T extends string> {
  value: T
  label: ReactNode
  /** Consecutive options of the same group are listed under its name. */
  group?: string
  disabled?: boolean
}

export interface SelectProps<T extends string> {
  options: readonly SelectOption<T>[]
  value: T | null | undefined
  onChange: (value: T) => void
  placeholder?: string
  invalid?: boolean
  busy?: boolean
  disabled?: boolean
  className?: string
  id?: string
  "aria-label"?: string
  "aria-labelledby"?: string
  "aria-describedby"?: string
  "data-testid"?: string
}

// Radix doesn't accept an empty string as a value, but callers use "" for "none".
const encode = (value: string) => `=${value}`

export function Select<T extends string>({
  options,
  value,
  onChange,
  placeholder,
  invalid,
  busy,
  disabled,
  className,
  ...trigger
}: SelectProps<T>) {
  const chosen = options.find(option => option.value === value)
  return (
    <Radix.Root
      value={chosen ? encode(chosen.value) : ""}
      onValueChange={code => onChange(code.slice(1) as T)}
      disabled={disabled || busy}
    >
      <Radix.Trigger
        {...trigger}
        aria-invalid={invalid || undefined}
        aria-busy={busy || undefined}
        className={cx(
          fieldFrame,
          "inline-flex h-[30px] w-full items-center justify-between gap-2 pr-2 pl-2.5 text-left enabled:active:bg-hover data-placeholder:text-faint data-[state=open]:border-accent",
          busy && "opacity-100!",
          className,
        )}
      >
        <span className="truncate">
          <Radix.Value placeholder={placeholder} />
        </span>
        {busy ? (
          <Spinner className="text-muted" />
        ) : (
          <ChevronDown size={14} aria-hidden className="shrink-0 text-faint" />
        )}
      </Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          position="popper"
          sideOffset={4}
          collisionPadding={8}
          className={cx(
            menuPanel,
            "max-h-(--radix-select-content-available-height) min-w-(--radix-select-trigger-width)",
          )}
        >
          <Radix.Viewport>
            {groupsOf(options).map(({ name, members }) => (
              <Radix.Group key={members[0]?.value}>
                {name && <Radix.Label className={menuLabel}>{name}</Radix.Label>}
                {members.map(option => (
                  <Radix.Item
                    key={option.value}
                    value={encode(option.value)}
                    disabled={option.disabled}
                    className={cx(menuItem, "pr-7")}
                  >
                    <Radix.ItemText>{option.label}</Radix.ItemText>
                    <Radix.ItemIndicator className="absolute right-2">
                      <Check size={14} aria-hidden className="text-accent" />
                    </Radix.ItemIndicator>
                  </Radix.Item>
                ))}
              </Radix.Group>
            ))}
          </Radix.Viewport>
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  )
}

function groupsOf<T extends string>(options: readonly SelectOption<T>[]) {
  const groups: { name: string | undefined; members: SelectOption<T>[] }[] = []
  for (const option of options) {
    const last = groups.at(-1)
    if (last && last.name === option.group) last.members.push(option)
    else groups.push({ name: option.group, members: [option] })
  }
  return groups
}
