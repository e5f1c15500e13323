import type { HTMLAttributes } from "react"
import { cx } from "../../ui/cx.ts"

interface RowFrameProps extends HTMLAttributes<HTMLDivElement> {
  /** Written to `data-row`, by which the list recognises the row that has the focus or the selection. */
  rowKey: string
  isUser: boolean
}

/**
 * The frame of a transcript's row: at the user's side, or beside the agent's icon. The virtual list measures rows
 * without their margins, so the space between them is padding at the top.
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
