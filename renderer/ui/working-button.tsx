import type { ReactNode } from "react"
import { Button, type ButtonProps } from "./button.tsx"
import { Spinner } from "./spinner.tsx"

interface WorkingButtonProps extends Omit<ButtonProps, "busy"> {
  /** What is in progress, or false. Meanwhile, the button ignores clicks, but keeps the focus. */
  work: ReactNode
}

/** A button that says what it is doing, for work that can take long. */
export function WorkingButton({ work, children, onClick, ...rest }: WorkingButtonProps) {
  return (
    <Button
      {...rest}
      aria-disabled={work ? true : undefined}
      onClick={event => (work ? event.preventDefault() : onClick?.(event))}
    >
      {work && <Spinner />}
      {work || children}
    </Button>
  )
}
