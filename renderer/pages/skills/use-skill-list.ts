import { useEffect, useState } from "react"
import { gatewayInstance, isGatewayWarmingUp } from "../../core/gateway-state.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { useSkillsStore } from "../../core/stores/skills.ts"

const retryMs = 5000

/** Keeps the list of skills up to date with the disk and the gateway, and answers whether the first one is awaited. */
export function useSkillList(): boolean {
  const isLoading = useSkillsStore(({ loading }) => loading)
  const [hasAsked, setAsked] = useState(() => useSkillsStore.getState().skills.length > 0)
  const isRunning = useGatewayStore(({ status }) => status.state === "running")
  const isWarmingUp = useGatewayStore(({ status }) => isGatewayWarmingUp(status))
  const instance = useGatewayStore(({ status }) => gatewayInstance(status))
  // biome-ignore lint/correctness/useExhaustiveDependencies: each state of the gateway knows other skills.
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
    // The page sends the user to the file manager to add a skill: it has to be there when they are back. With both
    // windows in view, or on a desktop that doesn't tell the focus, only the pointer says so.
    const lookAgain = () => void useSkillsStore.getState().fetchSkills()
    addEventListener("focus", lookAgain)
    document.addEventListener("mouseenter", lookAgain)
    return () => {
      removeEventListener("focus", lookAgain)
      document.removeEventListener("mouseenter", lookAgain)
    }
  }, [])
  return isLoading || !hasAsked
}
