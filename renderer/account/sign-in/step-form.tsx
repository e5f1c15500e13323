import { type KeyboardEvent, type ReactNode, useEffect, useRef } from "react"
import { WorkingButton } from "../../ui/working-button.tsx"

interface StepFormProps {
  /** The button's label, and the one while `busy`. */
  action: string
  working: string
  busy: boolean
  disabled?: boolean
  onSubmit: () => void
  /** The fields. */
  children: ReactNode
}

/** In this form, Enter moves from field to field, and submits in the last one. */
export function StepForm({ action, working, busy, disabled = false, onSubmit, children }: StepFormProps) {
  const form = useRef<HTMLFormElement>(null)
  const isWaiting = busy || disabled
  useEffect(() => {
    if (!isWaiting) return
    // Restores the focus, which disabled fields and buttons lose.
    return () => {
      const focused = document.activeElement ?? document.body
      if (focused !== document.body && !focused.matches(":disabled")) return
      const fields = [...(form.current?.querySelectorAll("input") ?? [])]
      const next = fields.find(field => !field.value) ?? fields.at(-1)
      next?.focus()
    }
  }, [isWaiting])

  const takeEnter = (event: KeyboardEvent<HTMLFormElement>) => {
    const { target, currentTarget, nativeEvent } = event
    // While Chinese characters are composed, the key belongs to the input method.
    if (event.key !== "Enter" || nativeEvent.isComposing || !(target instanceof HTMLInputElement)) return
    event.preventDefault()
    const fields = [...currentTarget.querySelectorAll("input")]
    const next = fields[fields.indexOf(target) + 1]
    if (next) next.focus()
    else if (!isWaiting) onSubmit()
  }
  return (
    <form
      ref={form}
      noValidate
      onSubmit={event => event.preventDefault()}
      onKeyDown={takeEnter}
      className="mt-5 flex flex-col gap-3.5"
    >
      {children}
      <WorkingButton
        work={busy && working}
        disabled={disabled}
        onClick={onSubmit}
        data-testid="auth-primary-button"
        className="mt-1.5 w-full"
      >
        {action}
      </WorkingButton>
    </form>
  )
}
