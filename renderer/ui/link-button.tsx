import type { ComponentProps } from "react"
import { cx } from "./cx.ts"

/** A button that looks like a link, for use within a text. */
export const LinkButton = ({ className, ...rest }: ComponentProps<"button">) => (
  <button
    type="button"
    {...rest}
    className={cx(
      "rounded-sm font-medium text-accent enabled:hover:text-accent-hover enabled:hover:underline disabled:opacity-45",
      className,
    )}
  />
)
