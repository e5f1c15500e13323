import type { ReactNode } from "react"
import { formatThousands } from "../../../core/format.ts"

/** Returns a value as text, or a dash if it is empty. */
export const textOrDash = (value: unknown) =>
  (value === undefined || value === null ? "" : String(value)).trim() || "-"

export const formatAmount = (value: string | number | null | undefined) => formatThousands(value || 0)

export const Name = ({ children }: { children: string }) => (
  <span className="line-clamp-2 leading-[18px] font-medium" title={children}>
    {children}
  </span>
)

/** For the heading of a text column after a number column: a gap between the two. */
export const gapAfterNumber = "pl-[28px]! @max-[640px]:pl-[18px]!"

/** A text cell after a number column. */
export const AfterNumber = ({ children }: { children: ReactNode }) => (
  <div className="pl-[19px] @max-[640px]:pl-[12px]">{children}</div>
)

export const momentWidth = "w-[98px] @max-[640px]:w-[92px]"

/** Shows the time below the date. */
export function Moment({ value }: { value: unknown }) {
  const [date, ...time] = textOrDash(value).split(" ")
  return (
    <span className="block text-[12px] leading-[17px] whitespace-nowrap tabular-nums">
      <span className="block text-muted">{date}</span>
      {time.length > 0 && <span className="block text-faint">{time.join(" ")}</span>}
    </span>
  )
}
