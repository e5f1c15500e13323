import type { ReactNode } from "react"
import { cx } from "../../ui/cx.ts"
import { AttachmentOpenWithMenu, type OpenWithProps } from "./open-with/menu.tsx"

interface FileCardFrameProps {
  /** A card of its own, or a row in a box with others. */
  variant: "standalone" | "grouped"
  primaryAriaLabel: string
  primaryTestId: string
  primaryDisabled?: boolean
  onPrimary: () => void
  openWith?: OpenWithProps
  /** Shown between the file and its menu. */
  trailing?: ReactNode
  children: ReactNode
}

/** A file: a click opens it, and a menu at the end has further actions. */
export function FileCardFrame({
  variant,
  primaryAriaLabel,
  primaryTestId,
  primaryDisabled = false,
  onPrimary,
  openWith,
  trailing,
  children,
}: FileCardFrameProps) {
  const isCard = variant === "standalone"
  return (
    <div
      className={cx(
        "@container flex w-full min-w-0 items-center",
        isCard && "rounded-[10px] border border-line bg-surface",
        isCard && !primaryDisabled && "has-[>button:hover]:border-line-strong",
      )}
    >
      <button
        type="button"
        aria-label={primaryAriaLabel}
        data-testid={primaryTestId}
        disabled={primaryDisabled}
        onClick={onPrimary}
        className={cx(
          "flex min-w-0 flex-1 items-center gap-2.5 rounded-[9px] px-3 text-start -outline-offset-2 disabled:opacity-60",
          isCard ? "py-1.5" : "h-[34px]",
        )}
      >
        {children}
      </button>
      {trailing}
      {openWith && <AttachmentOpenWithMenu {...openWith} />}
    </div>
  )
}
