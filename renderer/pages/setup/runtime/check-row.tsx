import type { ReactNode } from "react"
import type { Check } from "./check.ts"
import { CheckStatus } from "./check-status.tsx"

interface CheckRowProps {
  label: string
  check: Check
  /** A path in a second line. The line stays empty for "", and is left out if undefined. */
  path?: string
  /** Whether a long error is shown in full. */
  wrap?: boolean
  /** A button beside the label. */
  children?: ReactNode
  "data-testid"?: string
}

export const CheckRow = ({ label, check, path, wrap, children, ...rest }: CheckRowProps) => (
  <div {...rest} className="flex min-h-[48px] items-center gap-[12px] px-[14px] py-[7px]">
    <div className="min-w-0">
      <div className="font-medium">{label}</div>
      {path !== undefined && (
        <div title={path} className="mt-0.5 h-[18px] truncate font-mono text-[12px] text-muted">
          {path}
        </div>
      )}
    </div>
    {children}
    <CheckStatus check={check} wrap={wrap} />
  </div>
)
