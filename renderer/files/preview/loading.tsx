import { cx } from "../../ui/cx.ts"
import { Spinner } from "../../ui/spinner.tsx"

/** Appears with a delay, since most files are loaded before. */
export const Loading = ({ className = "h-full" }: { className?: string }) => (
  <div
    role="status"
    className={cx(
      "flex animate-[fade-in_200ms_200ms_both] items-center justify-center text-faint",
      className,
    )}
  >
    <Spinner className="size-4" />
  </div>
)
