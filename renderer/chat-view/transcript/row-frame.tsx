import type { HTMLAttributes } from "react"
import { cx } from "../../ui/cx.ts"

interface RowFrameProps extends HTMLAttributes<HTMLDivElement> {
  /** Finds the row again while it is out of view. */
  rowKey: string
  isUser: boolean
}

/**
 * The place of a row in a transcript: at the user's side, or beside the agent's mark. A list of rows that are measured
 * can have no margins, so the space between them is padding at the top.
 */
export const RowFrame = ({ rowKey, isUser, className, ...rest }: RowFrameProps) => (
  <div
    {...rest}
    data-row={rowKey}
    className={cx(
      "relative mx-auto w-full max-w-2xl outline-none",
      isUser ? "flex flex-col items-end" : "pl-[35px]",
      className,
    )}
  />
)
