import { useEffect, useState } from "react"
import { hasNoGateway } from "./gateway-state.ts"
import { useGatewayStore } from "./stores/gateway.ts"

const restartMs = 1500

/** Whether the gateway has been away for longer than a restart takes, or since before the component was mounted. */
export function useIsGatewayLost(): boolean {
  const isAway = useGatewayStore(hasNoGateway)
  const [isLost, setLost] = useState(isAway)
  useEffect(() => {
    if (!isAway) return setLost(false)
    const timer = setTimeout(() => setLost(true), restartMs)
    return () => clearTimeout(timer)
  }, [isAway])
  return isAway && isLost
}
