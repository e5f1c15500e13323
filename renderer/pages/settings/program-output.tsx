import type { ComponentProps } from "react"
import { cx } from "../../ui/cx.ts"

interface ProgramOutputProps extends ComponentProps<"section"> {
  "aria-label": string
}

/** Shows a program's output in a box that scrolls. The caller sets its height. */
export const ProgramOutput = ({ className, ...rest }: ProgramOutputProps) => (
  <section
    {...rest}
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it.
    tabIndex={0}
    className={cx(
      "overflow-y-auto whitespace-pre-wrap rounded-lg border border-line bg-canvas px-3 py-2 font-mono text-[12px] text-muted leading-[17px] wrap-anywhere",
      className,
    )}
  />
)
