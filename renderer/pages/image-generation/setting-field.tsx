import { type ReactNode, useId } from "react"

interface SettingFieldProps {
  label: string
  badge?: ReactNode
  hint: ReactNode
  /** The control: `{names => <Input {...names} />}`. */
  children: (names: { id: string; "aria-describedby": string }) => ReactNode
}

/** A setting with its name above it and a hint below. */
export function SettingField({ label, badge, hint, children }: SettingFieldProps) {
  const id = useId()
  const hintId = `${id}-hint`
  return (
    <div className="min-w-0">
      <div className="mb-1.5 flex flex-wrap items-center gap-x-2 gap-y-1">
        <label htmlFor={id} className="font-medium">
          {label}
        </label>
        {badge}
      </div>
      {children({ id, "aria-describedby": hintId })}
      <p id={hintId} className="mt-1.5 text-[13px] text-pretty text-muted">
        {hint}
      </p>
    </div>
  )
}
