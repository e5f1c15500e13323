import { useEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import { isGatewayReady } from "../../../core/gateway-state.ts"
import { useGatewayStore } from "../../../core/stores/gateway.ts"
import { checking, failure } from "./check.ts"
import { checkStatusChange } from "./gateway-check.ts"

const timeoutMs = 600_000

/** Follows the gateway's status. Fails with a timeout if the gateway neither becomes ready nor fails. */
export function useGatewayCheck() {
  const { t } = useTranslation("setup")
  const [check, setCheck] = useState(() => checking())
  const state = useGatewayStore(({ status }) => status.state)
  const isReady = useGatewayStore(({ status }) => isGatewayReady(status))

  useEffect(
    () =>
      useGatewayStore.subscribe(({ status }, before) => {
        if (status !== before.status) setCheck(check => checkStatusChange(status, t) ?? check)
      }),
    [t],
  )
  useEffect(() => {
    if (isReady || state === "error") return
    const giveUp = () =>
      setCheck(check => (check.status === "checking" ? failure(t("runtime.status.timeout")) : check))
    const timer = setTimeout(giveUp, timeoutMs)
    return () => clearTimeout(timer)
  }, [state, isReady, t])

  return [check, setCheck] as const
}
