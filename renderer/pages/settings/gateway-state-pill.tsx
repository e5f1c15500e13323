import type { GatewayState } from "../../../common/gateway-status.ts"
import { Badge, type BadgeProps } from "../../ui/badge.tsx"

const tones: Partial<Record<GatewayState, BadgeProps["tone"]>> = { running: "ok", error: "danger" }

/** As wide as the longest state, so that the layout doesn't shift when the state changes. */
export function GatewayStatePill({ state }: { state: GatewayState }) {
  return (
    <span data-testid="gateway-state" className="flex w-[94px] justify-end">
      <Badge tone={tones[state]}>
        <span aria-hidden className="size-1.5 rounded-full bg-current" />
        {state}
      </Badge>
    </span>
  )
}
