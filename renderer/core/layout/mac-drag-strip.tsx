import { cx } from "../../ui/cx.ts"
import { platform } from "../platform.ts"

/** The strip by which the window is dragged on macOS, which draws its window buttons over the page. */
export function MacDragStrip({ testId, className }: { testId: string; className?: string }) {
  if (platform() !== "darwin") return null
  return (
    <div
      aria-hidden
      data-testid={testId}
      className={cx("pointer-events-none h-[28px] shrink-0 [app-region:drag]", className)}
    />
  )
}
