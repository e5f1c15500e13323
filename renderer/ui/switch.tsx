import { Switch as Radix } from "radix-ui"
import { cx } from "./cx.ts"
import { Spinner } from "./spinner.tsx"

export interface SwitchProps {
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
  /** The change is still being applied. The switch ignores clicks, but keeps the focus. */
  busy?: boolean
  id?: string
  "aria-label"?: string
  "aria-labelledby"?: string
  "data-testid"?: string
}

export function Switch({ onChange, busy, ...rest }: SwitchProps) {
  return (
    <Radix.Root
      {...rest}
      onCheckedChange={checked => busy || onChange(checked)}
      aria-busy={busy || undefined}
      aria-disabled={busy || undefined}
      className={cx(
        "group inline-flex h-[17px] w-[30px] shrink-0 items-center rounded-full bg-line px-[1.5px] transition-colors disabled:opacity-45 data-[state=checked]:bg-accent",
        busy
          ? "cursor-default"
          : "enabled:hover:bg-line-strong enabled:active:bg-faint enabled:hover:data-[state=checked]:bg-accent-hover enabled:active:data-[state=checked]:bg-accent-press",
      )}
    >
      <Radix.Thumb className="flex size-[14px] items-center justify-center rounded-full bg-white text-accent transition-transform data-[state=checked]:translate-x-[13px] dark:bg-muted dark:data-[state=checked]:bg-accent-ink">
        {busy && <Spinner className="size-2.5" />}
      </Radix.Thumb>
    </Radix.Root>
  )
}
