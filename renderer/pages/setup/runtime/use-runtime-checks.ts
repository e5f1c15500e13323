import { useEffect, useEffectEvent, useState } from "react"
import { useTranslation } from "react-i18next"
import { hasNoGateway, isGatewayReady } from "../../../core/gateway-state.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { useGatewayStore } from "../../../core/stores/gateway.ts"
import { checking, failure } from "./check.ts"
import { checkGateway } from "./gateway-check.ts"
import { checkPackage } from "./package-check.ts"
import { useGatewayCheck } from "./use-gateway-check.ts"

/**
 * Checks whether the gateway's program is complete and the gateway is ready: once automatically, and whenever `run` is
 * called.
 */
export function useRuntimeChecks() {
  const { t } = useTranslation("setup")
  const [program, setProgram] = useState(() => checking())
  const [folder, setFolder] = useState("")
  const [gateway, setGateway] = useGatewayCheck()
  const isRunning = useGatewayStore(({ status }) => isGatewayReady(status))
  const isAway = useGatewayStore(hasNoGateway)

  const run = async () => {
    setProgram(checking())
    setGateway(checking())
    try {
      const found = await hostApi.brantlix.status()
      setFolder(found.dir)
      setProgram(checkPackage(found, t))
    } catch (error) {
      setProgram(failure(t("runtime.checkFailed", { error })))
    }
    setGateway(checkGateway(useGatewayStore.getState().status, t))
  }
  const runFirst = useEffectEvent(run)
  useEffect(() => {
    runFirst().catch(console.error)
  }, [])

  const startGateway = async () => {
    setGateway(checking(t("runtime.status.starting")))
    await useGatewayStore.getState().start()
  }

  return {
    program,
    folder,
    gateway,
    run,
    startGateway,
    // If auto-start is off, nothing else starts the gateway.
    canStartGateway: gateway.status === "error" || (gateway.status === "checking" && isAway),
    isReady: program.status === "success" && (gateway.status === "success" || isRunning),
  }
}
