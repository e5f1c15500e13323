import type { ComponentProps, KeyboardEvent } from "react"

interface ResizeLineProps extends Omit<ComponentProps<"div">, "onChange"> {
  /** Accessible name and title. */
  label: string
  /** The size that the line sets. The next two are its values with the line at the far left and the far right. */
  value: number
  leftmost: number
  rightmost: number
  /** The change at each key press. */
  step: number
  onChange: (value: number) => void
}

/** A line between two parts of the window, which the arrow keys move. `useDividerDrag` moves it with the pointer. */
export function ResizeLine({ label, value, leftmost, rightmost, step, onChange, ...rest }: ResizeLineProps) {
  const toTheRight = leftmost < rightmost ? step : -step
  const onKeyDown = (event: KeyboardEvent) => {
    const values: Record<string, number> = {
      ArrowLeft: value - toTheRight,
      ArrowRight: value + toTheRight,
      Home: leftmost,
      End: rightmost,
    }
    const next = values[event.key]
    if (next === undefined) return
    event.preventDefault()
    onChange(next)
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a separator that can be moved is no <hr>.
    <div
      {...rest}
      role="separator"
      tabIndex={0}
      aria-orientation="vertical"
      aria-valuemin={Math.min(leftmost, rightmost)}
      aria-valuemax={Math.max(leftmost, rightmost)}
      aria-valuenow={Math.round(value)}
      aria-label={label}
      title={label}
      onKeyDown={onKeyDown}
    />
  )
}
