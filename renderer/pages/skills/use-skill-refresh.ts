import { useEffect, useState } from "react"
import { gatewayInstance, isGatewayWarmingUp } from "../../core/gateway-state.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { useSkillsStore } from "../../core/stores/skills.ts"

const retryMs = 5000

/**
 * Keeps the list of skills up to date with the disk and the gateway. Returns whether the first list is still loading.
 */
export function useSkillRefresh(): boolean {
  const isLoading = useSkillsStore(({ loading }) => loading)
  const [wasRequested, setAsked] = useState(() => useSkillsStore.getState().skills.length > 0)
  const isRunning = useGatewayStore(({ status }) => status.state === "running")
  const isWarmingUp = useGatewayStore(({ status }) => isGatewayWarmingUp(status))
  const instance = useGatewayStore(({ status }) => gatewayInstance(status))
  // biome-ignore lint/correctness/useExhaustiveDependencies: `isRunning` and `instance` only trigger a reload.
  useEffect(() => {
    const { fetchSkills } = useSkillsStore.getState()
    fetchSkills()
    setAsked(true)
    if (!isWarmingUp) return
    const retry = setInterval(async () => {
      if (await fetchSkills()) clearInterval(retry)
    }, retryMs)
    return () => clearInterval(retry)
  }, [isRunning, isWarmingUp, instance])
  useEffect(() => {
    // Users add skills in the file manager, and expect to see them when they return. If both windows are visible, or if
    // the desktop doesn't report the focus, only the mouse pointer shows that.
    const reload = () => void useSkillsStore.getState().fetchSkills()
    addEventListener("focus", reload)
    document.addEventListener("mouseenter", reload)
    return () => {
      removeEventListener("focus", reload)
      document.removeEventListener("mouseenter", reload)
    }
  }, [])
  return isLoading || !wasRequested
}
