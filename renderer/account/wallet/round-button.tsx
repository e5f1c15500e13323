/*
 * Renders a round button whose tooltip appears to its right.
 */
import type { ComponentProps, ReactNode } from "react"
import { Tooltip } from "../../ui/tooltip.tsx"

/**
 * Callers can pass the props of a button, but `type` and `className` are set after the spread and
 * replace theirs.
 */
interface RoundButtonProps extends ComponentProps<"button"> {
  tooltip: ReactNode
}

/** Replaces a card in the collapsed sidebar. */
export const RoundButton = ({ tooltip, ...rest }: RoundButtonProps) => (
  <Tooltip side="right" label={tooltip}>
    <button
      {...rest}
      type="button"
      className="flex size-[36px] shrink-0 items-center justify-center rounded-full transition-colors hover:bg-hover active:bg-press"
    />
  </Tooltip>
)
